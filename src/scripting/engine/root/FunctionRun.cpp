#include "scripting/engine/root/FunctionRun.h"
#include "scripting/engine/lang/Breakpoint.h"

namespace orva::script
{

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
    const auto numVariables = parameters.size() + (body != nullptr ? body->locals.size() : 0);
    auto next = stack.end() - static_cast<std::ptrdiff_t> (numVariables);

    forEachVariable ([&next] (juce::var& variable) { bitsOf (variable) = *next++; });
    stack.resize (stack.size() - numVariables);
}

} // namespace orva::script
