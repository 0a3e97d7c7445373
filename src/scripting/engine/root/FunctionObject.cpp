#include "scripting/engine/root/FunctionObject.h"
#include "scripting/engine/nodes/BlockStatement.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

static juce::String joinNames (const std::vector<juce::Identifier>& parameters)
{
    juce::StringArray names;

    for (auto& parameter : parameters)
        names.add (parameter.toString());

    return names.joinIntoString (", ");
}

juce::String makeSignature (const juce::Identifier& name, const std::vector<juce::Identifier>& parameters)
{
    return name + "(" + joinNames (parameters) + ")";
}

juce::AttributedString describeFunction (const juce::String& comment, const std::vector<juce::Identifier>& parameters)
{
    juce::AttributedString text;
    text.append ("Description: ", juce::Font (14.0f));
    text.append (comment, juce::Font (13.0f));
    text.append ("\nParameters: ", juce::Font (14.0f));
    text.append (joinNames (parameters), juce::Font (14.0f));
    return text;
}

FunctionObject::FunctionObject (HomeScript::Ptr script) : home (std::move (script)) {}
FunctionObject::~FunctionObject() = default;

FunctionObject::Call::Call (const Scope& c, FunctionObject& f, const VarBits& thisObject)
    : caller (c), function (f), frame (caller.run.takeFrame())
{
    frame->begin (*function.layout, thisObject);
}

FunctionObject::Call::~Call()
{
    frame->end();
    caller.run.giveBack (std::move (frame));
}

Value* FunctionObject::Call::addArgument() noexcept
{
    return numArguments < function.parameters.size() ? &frame->getParameter (numArguments++) : nullptr;
}

void FunctionObject::Call::run (Value& result)
{
    while (auto* missing = addArgument())
        missing->setUndefined();

    caller.run.checkCall (function.body->location);

    const BorrowedVariables::Run variables (caller.run.borrowed, frame.get());
    Scope scope (caller, *frame);
    function.body->perform (scope, &result.get());
}

juce::var FunctionObject::invoke (const Scope& caller, const juce::var::NativeFunctionArgs& args)
{
    const juce::ReferenceCountedObjectPtr<FunctionObject> keepAlive (this);

    if (! belongsTo (caller.root.home))
    {
        const auto root = home->get();
        return invoke (RootObject::Run (*root).scope, args);
    }

    Call call (caller, *this, bitsOf (args.thisObject));

    for (int i = 0; i < args.numArguments; ++i)
    {
        if (auto* place = call.addArgument())
        {
            place->copy (args.arguments[i]);
            place->widen();
        }
    }

    Value result;
    call.run (result);
    return result.get();
}

juce::DynamicObject::Ptr FunctionObject::clone()
{
    juce::ReferenceCountedObjectPtr<FunctionObject> copy (new FunctionObject (home));
    copy->functionCode = functionCode;
    copy->parameters = parameters;
    copy->layout = layout;
    copy->body = body;
    return copy.get();
}

void FunctionObject::writeAsJSON (juce::OutputStream& out, int, bool, int)
{
    out << "function " << functionCode;
}

bool FunctionObject::checkOwnReferences (ThreadData& data, const juce::Identifier& path)
{
    if (auto* scope = scopeValue.getDynamicObject())
        scope->removeProperty ("this");

    return checkReferencesOfVar (data, scopeValue, path + ".scope");
}

} // namespace orva::script
