#pragma once

#include <algorithm>
#include <cstring>
#include <span>
#include <juce_audio_basics/juce_audio_basics.h>
#include "scripting/dsp/DspBaseObject.h"

namespace orva::ScriptingDsp
{

/** The base of the built-in modules, whose parameters are only ever set to finite values. Those with more or less than two channels process the first one only. */
class CoreModule : public DspBaseObject
{
public:
    /** Forgets all that it has heard. Never allocates. */
    virtual void reset() noexcept                               {}

    int getNumParameters() const override                       { return numParameters; }
    int getNumConstants() const override                        { return static_cast<int> (names.size()); }

    void getConstantId (int index, char* name, int& size) const noexcept override
    {
        const auto* text = names[static_cast<size_t> (index)];
        size = static_cast<int> (std::strlen (text));
        std::copy_n (text, size, name);
    }

protected:
    /** Names of constants: of the parameters, and of values for them. */
    using Names = std::span<const char* const>;

    explicit CoreModule (int numberOfParameters, Names n = {}) noexcept : numParameters (numberOfParameters), names (n) {}
    explicit CoreModule (Names n) noexcept : CoreModule (static_cast<int> (n.size()), n) {}

    /** How many channels a module works on. */
    static int getNumUsed (int numChannels) noexcept            { return numChannels == 2 ? 2 : juce::jmin (1, numChannels); }

    static float fromBool (bool isOn) noexcept                  { return isOn ? 1.0f : 0.0f; }

private:
    const int numParameters;
    const Names names;
};

} // namespace orva::ScriptingDsp
