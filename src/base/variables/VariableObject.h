#pragma once

#include "base/variables/VarStore.h"

namespace orva
{

/** An object whose properties several threads may read and write at once, such as the variables of a script and the
    "Globals" that all scripts of an instance share.

    Properties are never removed: removing or clearing sets them to undefined. They are not those of getProperties(),
    which stays empty. */
class VariableObject : public juce::DynamicObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<VariableObject>;

    VarStore& getVariables() noexcept                       { return variables; }
    const VarStore& getVariables() const noexcept           { return variables; }

    /** A copy of the value; void when there is none. */
    juce::var getValue (const juce::Identifier& name) const;

    void clearValues();

    /** Hides the one of juce::DynamicObject, which would write to getProperties(). */
    void setMethod (const juce::Identifier& name, juce::var::NativeFunction function)   { setProperty (name, std::move (function)); }

    //==============================================================================
    bool hasProperty (const juce::Identifier&) const override;

    /** Refers to the value in place. Prefer getValue for what scripts may be writing. */
    const juce::var& getProperty (const juce::Identifier&) const override;

    void setProperty (const juce::Identifier&, const juce::var&) override;
    void removeProperty (const juce::Identifier&) override;
    bool hasMethod (const juce::Identifier&) const override;
    juce::var invokeMethod (juce::Identifier, const juce::var::NativeFunctionArgs&) override;

    /** A plain object with copies of all values. */
    juce::DynamicObject::Ptr clone() override;
    void writeAsJSON (juce::OutputStream&, int indentLevel, bool allOnOneLine, int maximumDecimalPlaces) override;

protected:
    juce::DynamicObject::Ptr createSnapshot() const;

private:
    VarStore variables;
};

} // namespace orva
