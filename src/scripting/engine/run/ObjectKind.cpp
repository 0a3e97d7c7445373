#include "scripting/engine/run/ObjectKind.h"

namespace orva::script
{

std::uint16_t ObjectKind::classify (const juce::ReferenceCountedObject& object)
{
    const auto bitIf = [&object]<typename Class> (const Class*, Bits bit)
    {
        return dynamic_cast<const Class*> (&object) != nullptr ? static_cast<int> (bit) : 0;
    };

    return static_cast<std::uint16_t> (bitIf ((juce::DynamicObject*) nullptr, dynamicObject)
                                     | bitIf ((juce::VariantBuffer*) nullptr, buffer)
                                     | bitIf ((ApiClass*) nullptr, apiClass)
                                     | bitIf ((ConstScriptingObject*) nullptr, scriptingObject)
                                     | bitIf ((AssignableObject*) nullptr, assignable)
                                     | bitIf ((FunctionObject*) nullptr, function)
                                     | bitIf ((InlineFunction::Object*) nullptr, inlineFunction));
}

juce::String getTypeName (const juce::var& value)
{
    const ObjectKind kind (value);

    if (value.isVoid())                                     return "void";
    if (value.isString())                                   return "string";
    if (isPlain (value) && ! value.isUndefined())           return "number";
    if (value.isMethod() || kind.getFunction() != nullptr)  return "function";
    if (value.isObject())                                   return "object";

    return "undefined";
}

} // namespace orva::script
