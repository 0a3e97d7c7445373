#include "scripting/engine/root/InlineFunction.h"
#include "scripting/engine/lang/Breakpoint.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

/** One run of the body. Everything that belongs to the call is cleared when it ends. */
class InlineFunction::Object::Run
{
public:
    Run (Object& f, Scope& s) noexcept : function (f), scope (s), body (f.body.get()) {}

    ~Run()
    {
        for (auto& parameter : function.parameters)
            makeAbsent (parameter.place.in (scope.origins));

        if (body != nullptr)
            body->clearLocals (scope);

        setCurrentCall (function, scope, nullptr);
    }

    void setParameter (size_t index, const juce::var& value)
    {
        assignFromOutside (function.parameters[index].place.in (scope.origins), value);
    }

    const juce::var& perform (Value& newValue)
    {
        if (body == nullptr || performBody (&newValue.clear()) != StatementResult::returned)
            return newValue.setUndefined();

        function.lastReturnValue.set (newValue.get());
        return newValue.get();
    }

    /** The call that evaluates its arguments or runs the body in this lane. */
    static const void* getCurrentCall (const Object& f, const Scope& s) noexcept
    {
        return reinterpret_cast<const void*> (bitsOf (f.currentCall.in (s.origins)).payload);
    }

    static void setCurrentCall (const Object& f, const Scope& s, const void* call) noexcept
    {
        bitsOf (f.currentCall.in (s.origins)).payload = reinterpret_cast<std::uintptr_t> (call);
    }

private:
    StatementResult performBody (juce::var* result)
    {
        try
        {
            return body->block->perform (scope, result);
        }
        catch (Breakpoint& breakpoint)
        {
            breakpoint.addLocalScope (function.parameters, body->locals, scope);
            throw;
        }
    }

    Object& function;
    Scope& scope;
    const FunctionBody* const body;
};

//==============================================================================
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
      home (root.home), currentCall (root.memory.allocate()), location (whereDefined)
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

    if (const auto* code = body.get())
        scope.run.checkCall (code->block->location);

    Value result;
    Run run (*this, scope);

    for (size_t i = 0; i < parameters.size(); ++i)
        run.setParameter (i, static_cast<int> (i) < numArguments ? arguments[i] : juce::var::undefined());

    return run.perform (result);
}

juce::AttributedString InlineFunction::Object::getDescription() const
{
    std::vector<juce::Identifier> names;

    for (auto& parameter : parameters)
        names.push_back (parameter.name);

    return describeFunction (comment, names);
}

//==============================================================================
InlineFunction::FunctionCall::FunctionCall (const CodeLocation& l, Object& f, ArgumentList a)
    : Expression (l), function (&f), arguments (std::move (a))
{
}

const juce::var& InlineFunction::FunctionCall::evaluate (Scope& scope, Value& newValue)
{
    scope.run.checkCall (location);
    Object::Run::setCurrentCall (*function, scope, this);

    ArgumentValues values (arguments.size());

    for (auto& argument : arguments)
        values.add (scope, argument);

    // A call of the same function among the arguments has ended this one: its parameters stay out of reach.
    const auto wasEnded = Object::Run::getCurrentCall (*function, scope) != this;
    Object::Run run (*function, scope);

    if (! wasEnded)
        for (size_t i = 0; i < arguments.size(); ++i)
            run.setParameter (i, values[i].get());

    return run.perform (newValue);
}

} // namespace orva::script
