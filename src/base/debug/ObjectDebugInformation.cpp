#include "base/debug/ObjectDebugInformation.h"

namespace orva
{

ObjectDebugInformation::ObjectDebugInformation (DebugableObjectBase* objectToShow, int typeToShow)
    : typeOverride (typeToShow), object (objectToShow)
{
}

int ObjectDebugInformation::getType() const
{
    if (typeOverride >= 0)
        return typeOverride;

    return object != nullptr ? object->getTypeNumber() : 0;
}

juce::String ObjectDebugInformation::getTextForName() const
{
    return object != nullptr ? object->getDebugName() : juce::String ("undefined");
}

juce::String ObjectDebugInformation::getTextForType() const
{
    return object != nullptr ? object->getDebugDataType() : juce::String ("undefined");
}

juce::String ObjectDebugInformation::getTextForValue() const
{
    return object != nullptr ? object->getDebugValue() : juce::String ("empty");
}

juce::String ObjectDebugInformation::getCodeToInsert() const
{
    return object != nullptr ? object->getInstanceName().toString() : juce::String();
}

juce::AttributedString ObjectDebugInformation::getDescription() const
{
    return object != nullptr ? object->getDescription() : juce::AttributedString();
}

} // namespace orva
