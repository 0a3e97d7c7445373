#include "scripting/engine/nodes/Literals.h"
#include "base/variables/IndexedObject.h"

namespace orva::script
{

const juce::var& ArrayDeclaration::evaluate (Scope& scope, Value& newValue)
{
    juce::Array<juce::var> elements;
    elements.ensureStorageAllocated (static_cast<int> (values.size()));

    for (auto& operand : values)
    {
        Value value;
        elements.add (operand.get (scope, value));
    }

    return newValue.make ([&] { return juce::var (std::move (elements)); });
}

const juce::var& ObjectDeclaration::evaluate (Scope& scope, Value& newValue)
{
    juce::DynamicObject::Ptr object (new IndexedObject());

    for (auto& [name, operand] : members)
    {
        Value value;
        object->setProperty (name, operand.get (scope, value));
    }

    return newValue.make ([&] { return juce::var (object.get()); });
}

} // namespace orva::script
