#include "scripting/engine/builtins/BuiltinClass.h"

namespace orva::script
{

BuiltinClass::BuiltinClass (Methods methods)
{
    for (auto& method : methods)
        setMethod (method.name, method.call);
}

void BuiltinClass::setProperty (const juce::Identifier& name, const juce::var& value)
{
    DynamicObject::setProperty (name, value);
    changed = true;
}

void BuiltinClass::removeProperty (const juce::Identifier& name)
{
    DynamicObject::removeProperty (name);
    changed = true;
}

NativeMethod::Call BuiltinClass::find (Methods methods, const juce::Identifier& name) noexcept
{
    for (auto& method : methods)
        if (name.toString() == method.name)
            return method.call;

    return nullptr;
}

//==============================================================================
Builtins::Class::Class (VariableObject& root, const juce::Identifier& name, BuiltinClass::Methods methods)
    : object (new BuiltinClass (methods)), slot (root.getVariables().findOrAdd (name)), originalVersion (slot.getVersion() + 2)
{
    slot.set (object.get());
}

Builtins::Builtins (VariableObject& root)
    : object (root, "Object", getObjectMethods()),
      array (root, "Array", getArrayMethods()),
      string (root, "String", getStringMethods())
{
    root.setProperty ("JSON", new BuiltinClass (getJsonMethods()));
    root.setProperty ("Integer", new BuiltinClass (getIntegerMethods()));

    for (auto& function : getGlobalFunctions())
    {
        root.setMethod (function.name, function.call);
        versionOfFunctions = root.getVariables().find (function.name)->getVersion();
    }
}

} // namespace orva::script
