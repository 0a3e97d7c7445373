#include "scripting/engine/root/FunctionBody.h"
#include "scripting/engine/lang/Breakpoint.h"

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

//==============================================================================
StatementResult FunctionRun::perform (juce::var* returnedValue) const
{
    try
    {
        return body->block->perform (scope, returnedValue);
    }
    catch (Breakpoint& breakpoint)
    {
        breakpoint.addLocalScope (parameters, body->locals, scope);
        throw;
    }
}

void FunctionRun::suspendOuterCall() const
{
    forEachVariable ([&stack = scope.run.suspendedVariables] (juce::var& variable)
    {
        stack.push_back (bitsOf (variable));
        bitsOf (variable) = { nullptr, 0 };
    });
}

void FunctionRun::resumeOuterCall() const noexcept
{
    auto& stack = scope.run.suspendedVariables;
    auto numVariables = parameters.size() + (body != nullptr ? body->locals.size() : 0);
    auto next = stack.end() - static_cast<std::ptrdiff_t> (numVariables);

    forEachVariable ([&next] (juce::var& variable) { bitsOf (variable) = *next++; });
    stack.resize (stack.size() - numVariables);
}

} // namespace orva::script
