#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Settings with numbers, keys and defaults. A value that equals its default needs no place in the JSON object. */
class ObjectWithDefaultProperties
{
public:
    virtual ~ObjectWithDefaultProperties() = default;

    virtual juce::var toDynamicObject() const;

    /** Missing keys get their defaults. */
    virtual void fromDynamicObject (const juce::var& object);

    /** Void and null when there is no such property. */
    virtual juce::var getDefaultProperty (int index) const               { return defaults.getVarPointerAt (index) != nullptr ? defaults.getValueAt (index) : juce::var(); }
    virtual juce::Identifier getDefaultablePropertyId (int index) const  { return juce::isPositiveAndBelow (index, defaults.size()) ? defaults.getName (index) : juce::Identifier(); }
    virtual int getNumDefaultableProperties() const                      { return defaults.size(); }

    juce::var getPropertyWithDefault (const juce::var& object, int index) const;
    juce::var getPropertyWithDefault (const juce::var& object, const juce::Identifier& key) const;

    /** Leaves out a value that equals a default; a void default writes it always. */
    void storePropertyInObject (juce::var& object, int index, const juce::var& value, const juce::var& defaultValue = {}) const;

protected:
    /** The values on which the plain forms of the operations above work. */
    juce::NamedValueSet defaults;
    std::vector<juce::Value> values;
};

} // namespace orva
