#pragma once

#include <functional>
#include "scripting/engine/debug/DebugInformation.h"

namespace orva
{

/** A row for a constant or register: a value that stays at its place for as long as the engine lives. */
class FixedVarPointerInformation : public DebugInformation
{
public:
    /** `readValue` copies the value, which scripts may be using. */
    FixedVarPointerInformation (int rowType, std::function<juce::var()> readValue, const juce::Identifier& name,
                                const juce::String& ns, const DebugableObjectBase::Location& definition)
        : DebugInformation (rowType, name, ns), read (std::move (readValue)), location (definition) {}

    juce::var getVariantCopy() const override                       { return read(); }
    DebugableObjectBase::Location getLocation() const override      { return location; }

    DebugableObjectBase* getObject() override
    {
        shownValue = read();
        return dynamic_cast<DebugableObjectBase*> (shownValue.getObject());
    }

private:
    const std::function<juce::var()> read;
    const DebugableObjectBase::Location location;
    juce::var shownValue;               // keeps the object that was handed out
};

} // namespace orva
