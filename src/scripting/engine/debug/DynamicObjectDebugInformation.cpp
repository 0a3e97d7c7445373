#include "scripting/engine/debug/DynamicObjectDebugInformation.h"
#include "base/variables/SharedProperties.h"

namespace orva
{

juce::var DynamicObjectDebugInformation::getVariantCopy() const
{
    juce::var value;

    if (object != nullptr)
        SharedProperties (*object).read (id, value);

    return value;
}

juce::String DynamicObjectDebugInformation::getTextForType() const
{
    return object != nullptr ? DebugInformation::getTextForType() : juce::String ("dangling");
}

juce::String DynamicObjectDebugInformation::getTextForValue() const
{
    return object != nullptr ? DebugInformation::getTextForValue() : juce::String();
}

DebugableObjectBase* DynamicObjectDebugInformation::getObject()
{
    const auto value = getVariantCopy();        // a script may give the property another object meanwhile

    if (value.getDynamicObject() == nullptr)
        return nullptr;

    wrapper = std::make_unique<DynamicDebugableObjectWrapper> (value.getDynamicObject(), id, id);
    return wrapper.get();
}

} // namespace orva
