#pragma once

#include "base/debug/DebugableObjectBase.h"

namespace orva
{

/** Shows the properties of a plain script object as the members of a debuggable one. */
class DynamicDebugableObjectWrapper : public DebugableObjectBase
{
public:
    DynamicDebugableObjectWrapper (juce::DynamicObject::Ptr objectToShow, const juce::Identifier& className, const juce::Identifier& instance)
        : object (objectToShow), name (className), instanceName (instance) {}

    /** The kind of those that have one, such as timers. */
    juce::Identifier getObjectName() const override;
    juce::Identifier getInstanceName() const override       { return instanceName; }
    juce::String getDebugValue() const override             { return getInstanceName().toString(); }

    /** Properties that are methods, and all others. */
    void getAllFunctionNames (juce::Array<juce::Identifier>&) const override;
    void getAllConstantNames (juce::Array<juce::Identifier>&) const override;
    juce::var getConstantValue (int index) const override;

private:
    void addNames (juce::Array<juce::Identifier>&, bool ofMethods) const;

    const juce::DynamicObject::Ptr object;
    const juce::Identifier name, instanceName;
};

} // namespace orva
