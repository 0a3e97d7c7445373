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

FunctionObject::Call::Call (const Scope& c, FunctionObject& f, juce::var thisObject)
    : caller (c), function (f), frame (caller.run.takeFrame())
{
    frame->begin (*function.layout);
    bitsOf ((*frame)[0]) = std::exchange (bitsOf (thisObject), { varTypes.none, 0 });

    for (size_t i = 0; i < function.parameters.size(); ++i)
        bitsOf ((*frame)[i + 1]).type = varTypes.undefined;
}

FunctionObject::Call::~Call()
{
    frame->end();
    caller.run.giveBack (std::move (frame));
}

void FunctionObject::Call::setArgument (size_t index, const juce::var& value)
{
    if (index < function.parameters.size())
        assignFromOutside ((*frame)[index + 1], value);
}

void FunctionObject::Call::run (Value& result)
{
    caller.run.checkCall (function.body->location);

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

    Call call (caller, *this, args.thisObject);

    for (int i = 0; i < args.numArguments; ++i)
        call.setArgument (static_cast<size_t> (i), args.arguments[i]);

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
