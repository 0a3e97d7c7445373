#include "ui/tiles/ObjectWithDefaultProperties.h"

namespace orva
{

juce::var ObjectWithDefaultProperties::toDynamicObject() const
{
    juce::var object (new juce::DynamicObject());

    for (int i = 0; i < getNumDefaultableProperties(); ++i)
        storePropertyInObject (object, i, (size_t) i < values.size() ? values[(size_t) i].getValue() : juce::var(), getDefaultProperty (i));

    return object;
}

void ObjectWithDefaultProperties::fromDynamicObject (const juce::var& object)
{
    for (int i = 0; i < getNumDefaultableProperties(); ++i)
        if ((size_t) i < values.size())
            values[(size_t) i] = getPropertyWithDefault (object, i);
}

juce::var ObjectWithDefaultProperties::getPropertyWithDefault (const juce::var& object, int index) const
{
    const auto id = getDefaultablePropertyId (index);

    if (const auto* properties = object.getDynamicObject(); properties != nullptr && id.isValid() && properties->hasProperty (id))
        return properties->getProperty (id);

    return getDefaultProperty (index);
}

juce::var ObjectWithDefaultProperties::getPropertyWithDefault (const juce::var& object, const juce::Identifier& key) const
{
    for (int i = 0; i < getNumDefaultableProperties(); ++i)
        if (getDefaultablePropertyId (i) == key)
            return getPropertyWithDefault (object, i);

    return {};
}

void ObjectWithDefaultProperties::storePropertyInObject (juce::var& object, int index, const juce::var& value, const juce::var& defaultValue) const
{
    const auto hasDefault = ! defaultValue.isVoid() && ! defaultValue.isUndefined();

    if (auto* properties = object.getDynamicObject(); properties != nullptr && ! (hasDefault && value == defaultValue))
        properties->setProperty (getDefaultablePropertyId (index), value);
}

} // namespace orva
