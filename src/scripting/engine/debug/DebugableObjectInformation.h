#pragma once

#include "scripting/engine/debug/DebugInformation.h"

namespace orva
{

/** A row for an object that the engine owns: an API class, a namespace, a function or a callback. It must outlive the row. */
class DebugableObjectInformation : public DebugInformation
{
public:
    DebugableObjectInformation (int rowType, DebugableObjectBase& o, const juce::Identifier& name, const juce::String& ns = {})
        : DebugInformation (rowType, name, ns), object (o) {}

    juce::var getVariantCopy() const override               { return {}; }
    juce::String getTextForType() const override            { return object.getDebugDataType(); }
    juce::String getTextForValue() const override           { return object.getDebugValue(); }

    juce::String getTextForName() const override
    {
        return namespaceId.isEmpty() ? object.getDebugName() : namespaceId + "." + object.getDebugName();
    }

    DebugableObjectBase* getObject() override               { return &object; }

private:
    DebugableObjectBase& object;
};

} // namespace orva
