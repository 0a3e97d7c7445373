#include "scripting/engine/root/Callback.h"
#include "scripting/engine/lang/Breakpoint.h"

namespace orva::script
{

Callback::Callback (const juce::Identifier& id, int numParameters, double budget, LaneMemory& memory)
    : callbackId (id), paramCount (juce::jlimit (0, maxParameters, numParameters)), budgetMs (budget)
{
    for (int i = 0; i < paramCount; ++i)
        parameters.push_back ({ {}, memory.allocate() });
}

juce::var Callback::run (Scope& scope, std::span<const juce::var> arguments)
{
    struct Run
    {
        ~Run()
        {
            callback.clearRunValues (scope);
            callback.lastRunMs.store (juce::Time::getMillisecondCounterHiRes() - start, std::memory_order_relaxed);
        }

        Callback& callback;
        const Scope& scope;
        const double start = juce::Time::getMillisecondCounterHiRes();
    };

    const Run run { *this, scope };
    const auto* code = body.get();
    auto result = juce::var::undefined();

    for (size_t i = 0; i < parameters.size(); ++i)
        assignFromOutside (parameters[i].place.in (scope.origins), i < arguments.size() ? arguments[i] : juce::var::undefined());

    try
    {
        code->block->perform (scope, &result);
    }
    catch (Breakpoint& breakpoint)
    {
        breakpoint.addLocalScope (parameters, code->locals, scope);
        throw;
    }

    return result;
}

void Callback::clearRunValues (const Scope& scope) noexcept
{
    if (const auto* code = body.get())
        code->clearLocals (scope);

    for (auto& parameter : parameters)
        makeAbsent (parameter.place.in (scope.origins));
}

juce::String Callback::getDebugValue() const
{
    return juce::String (budgetMs > 0.0 ? lastRunMs.load() / budgetMs * 100.0 : 0.0, 2) + "%";
}

} // namespace orva::script
