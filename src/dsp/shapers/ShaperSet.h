#pragma once

#include <memory>
#include <juce_core/juce_core.h>
#include "dsp/shapers/FuncShaper.h"

namespace orva
{

/** The shapers that a module offers, by the number under which its mode is saved. What isn't set leaves the signal as it is. */
class ShaperSet
{
public:
    static constexpr int size = 36;

    ShaperSet()
    {
        for (int i = 0; i < size; ++i)
            add<FuncShaper<ShapeFunctions::Linear>> (i, "unused");
    }

    template <class Shaper>
    Shaper& add (int mode, const char* name)
    {
        auto shaper = std::make_unique<Shaper>();
        auto& result = *shaper;
        shapers[static_cast<size_t> (mode)] = std::move (shaper);
        names.set (mode, name);
        return result;
    }

    ShaperBase& operator[] (int mode) const noexcept
    {
        return *shapers[static_cast<size_t> (juce::isPositiveAndBelow (mode, size) ? mode : 0)];
    }

    const juce::StringArray& getNames() const noexcept      { return names; }

private:
    std::unique_ptr<ShaperBase> shapers[size];
    juce::StringArray names;
};

} // namespace orva
