#include "scripting/engine/root/InlineFunction.h"
#include "base/debug/ScriptComplaint.h"
#include "scripting/engine/root/FunctionRun.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

static std::vector<LaneVariable> makeVariables (const std::vector<juce::Identifier>& names, LaneMemory& memory)
{
    std::vector<LaneVariable> variables;

    for (auto& name : names)
        variables.push_back ({ name, memory.allocate() });

    return variables;
}

InlineFunction::Object::Object (const juce::Identifier& functionName, const std::vector<juce::Identifier>& parameterNames,
                                RootObject& root, const Location& whereDefined)
    : name (functionName), parameters (makeVariables (parameterNames, root.memory)), signature (makeSignature (functionName, parameterNames)),
      home (root.home), running (root.memory.allocate()), location (whereDefined)
{
}

InlineFunction::Object::~Object() = default;

juce::var InlineFunction::Object::callWithArguments (Scope& scope, const juce::var* arguments, int numArguments)
{
    if (home != scope.root.home)
    {
        const Ptr keepAlive (this);
        const auto root = home->get();
        RootObject::Run run (*root);
        return callWithArguments (run.scope, arguments, numArguments);
    }

    const auto* code = body.get();

    if (code != nullptr)
        scope.run.checkCall (code->block->location);

    Value result;
    const FunctionRun run (scope, parameters, code, running);

    for (size_t i = 0; i < parameters.size(); ++i)
        run.setParameter (i, static_cast<int> (i) < numArguments ? arguments[i] : juce::var::undefined());

    return perform (run, result);
}

const juce::var& InlineFunction::Object::perform (const FunctionRun& run, Value& newValue)
{
    if (! run.hasBody() || run.perform (&newValue.clear()) != StatementResult::returned)
        return newValue.setUndefined();

    if (ScriptComplaint::isListening())     // elsewhere nobody looks at it
        lastReturnValue.set (newValue.get());

    return newValue.get();
}

juce::AttributedString InlineFunction::Object::getDescription() const
{
    std::vector<juce::Identifier> names;

    for (auto& parameter : parameters)
        names.push_back (parameter.name);

    return describeFunction (comment, names);
}

//==============================================================================
InlineFunction::FunctionCall::FunctionCall (const CodeLocation& l, Object& f, ArgumentList a, bool isItsOwnArgument)
    : Expression (l), function (&f), arguments (std::move (a)), hasParameters (! isItsOwnArgument)
{
}

const juce::var& InlineFunction::FunctionCall::evaluate (Scope& scope, Value& newValue)
{
    scope.run.checkCall (location);

    ArgumentValues values (arguments.size());

    for (auto& argument : arguments)
        values.add (scope, argument);

    const FunctionRun run (scope, function->parameters, function->body.get(), function->running);

    if (hasParameters)
        for (size_t i = 0; i < arguments.size(); ++i)
            run.setParameter (i, values[i]);

    return function->perform (run, newValue);
}

} // namespace orva::script
