/*
 * Serves the property and method interface of juce::DynamicObject from a VarStore, where a method
 * is simply a value that holds a function. Reads only look names up, while setProperty adds the
 * missing ones. Cloning and writing JSON work on a snapshot, a plain object filled from the store.
 */
#include "base/variables/VariableObject.h"

namespace orva
{

juce::var VariableObject::getValue (const juce::Identifier& name) const
{
    const auto* slot = variables.find (name);
    return slot != nullptr ? slot->get() : juce::var();
}

void VariableObject::clearValues()
{
    for (int i = 0; i < variables.size(); ++i)
        variables[i].value.set (juce::var::undefined());
}

bool VariableObject::hasProperty (const juce::Identifier& name) const
{
    const auto* slot = variables.find (name);
    return slot != nullptr && ! slot->get().isMethod();
}

const juce::var& VariableObject::getProperty (const juce::Identifier& name) const
{
    // Static because the caller gets a reference, which must outlast this call.
    static const juce::var none;
    const auto* slot = variables.find (name);
    return slot != nullptr ? slot->getReference() : none;
}

void VariableObject::setProperty (const juce::Identifier& name, const juce::var& value)
{
    variables.findOrAdd (name).set (value);
}

void VariableObject::removeProperty (const juce::Identifier& name)
{
    if (auto* slot = variables.find (name))
        slot->set (juce::var::undefined());
}

bool VariableObject::hasMethod (const juce::Identifier& name) const
{
    return getValue (name).isMethod();
}

juce::var VariableObject::invokeMethod (juce::Identifier name, const juce::var::NativeFunctionArgs& args)
{
    // Unknown names and values that aren't functions give an empty function, and so a void result.
    if (auto function = getValue (name).getNativeFunction())
        return function (args);

    return {};
}

juce::DynamicObject::Ptr VariableObject::createSnapshot() const
{
    juce::DynamicObject::Ptr copy (new juce::DynamicObject());

    for (int i = 0; i < variables.size(); ++i)
        copy->setProperty (variables[i].name, variables[i].value.get());

    return copy;
}

juce::DynamicObject::Ptr VariableObject::clone()
{
    auto copy = createSnapshot();
    // The snapshot still shares nested arrays and objects with this object; this replaces them
    // with copies.
    copy->cloneAllProperties();
    return copy;
}

void VariableObject::writeAsJSON (juce::OutputStream& out, int indentLevel, bool allOnOneLine, int maximumDecimalPlaces)
{
    // The inherited version would write getProperties(), which is empty here.
    createSnapshot()->writeAsJSON (out, indentLevel, allOnOneLine, maximumDecimalPlaces);
}

} // namespace orva
