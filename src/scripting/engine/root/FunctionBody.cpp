#include "scripting/engine/root/FunctionBody.h"

namespace orva::script
{

const LaneVariable* LaneVariable::find (const std::vector<LaneVariable>& variables, const juce::Identifier& name) noexcept
{
    for (auto& variable : variables)
        if (variable.name == name)
            return &variable;

    return nullptr;
}

juce::var LaneVariable::copyValues (const std::vector<LaneVariable>& variables, const Scope& scope)
{
    juce::DynamicObject::Ptr result (new juce::DynamicObject());

    for (auto& variable : variables)
        if (const auto& value = variable.place.in (scope.origins); variable.name.isValid())
            result->setProperty (variable.name, isPresent (value) ? value : juce::var());

    return result.get();
}

Place FunctionBody::addLocal (const juce::Identifier& name, LaneMemory& memory)
{
    if (auto* existing = LaneVariable::find (locals, name))
        return existing->place;

    return locals.emplace_back (LaneVariable { name, memory.allocate() }).place;
}

} // namespace orva::script
