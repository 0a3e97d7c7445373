#include "scripting/engine/nodes/Calls.h"
#include "base/variables/SharedProperties.h"
#include "base/debug/ScriptComplaint.h"
#include "scripting/engine/nodes/Access.h"
#include "scripting/engine/nodes/References.h"
#include "scripting/engine/root/RootObject.h"
#include "scripting/engine/run/ObjectKind.h"

namespace orva::script
{

void tellComplaints (const CodeLocation& location, const Scope& scope)
{
    if (ScriptComplaint::isListening())
        for (const auto& complaint : ScriptComplaint::takeAll())
            scope.root.reportOnce (location, complaint, true);
}

/** Native code throws plain texts, and what the standard library throws: they become script errors at the place of the call. */
template <typename Function>
static void withLocation (const CodeLocation& location, const Scope& scope, Function&& function)
{
    try
    {
        function();
        tellComplaints (location, scope);
    }
    catch (const juce::String& message)
    {
        location.throwError (message);
    }
    catch (const std::exception& error)
    {
        location.throwError (error.what());
    }
}

static juce::var callApi (const CodeLocation& location, const Scope& scope, ApiClass& object, ApiClass::Slot slot, const juce::var* arguments)
{
    if (scope.run.lane != Lane::audio || object.runsOnAudioThread (slot))
        return object.invokeSlot (slot, arguments);

    scope.root.environment->callLater (object, slot, arguments, ScriptComplaint::isListening() ? scope.root.describe (location) : juce::String());
    return juce::var::undefined();
}

const juce::var& ApiCall::evaluate (Scope& scope, Value& newValue)
{
    ArgumentValues values (arguments.size());

    for (auto& argument : arguments)
        values.add (scope, argument);

    withLocation (location, scope, [&] { newValue.make ([&] { return callApi (location, scope, *apiClass, slot, values.data()); }); });
    newValue.widen();
    return newValue.get();
}

//==============================================================================
FunctionCall::FunctionCall (const CodeLocation& l, ExpPtr c, ArgumentList a)
    : Expression (l), callee (std::move (c)), arguments (std::move (a)),
      method (dynamic_cast<const DotOperator*> (&*callee)),
      name (dynamic_cast<UnqualifiedName*> (&*callee)),
      stringMethod   (method != nullptr ? BuiltinClass::find (getStringMethods(), method->child) : nullptr),
      arrayMethod    (method != nullptr ? BuiltinClass::find (getArrayMethods(), method->child) : nullptr),
      globalFunction (name != nullptr ? BuiltinClass::find (getGlobalFunctions(), name->name) : nullptr)
{
}

const juce::var& FunctionCall::evaluate (Scope& scope, Value& newValue)
{
    newValue.clear();
    withLocation (location, scope, [&] { method != nullptr ? callMethod (scope, newValue) : callFunction (scope, newValue); });
    newValue.widen();
    return newValue.get();
}

void FunctionCall::callFunction (Scope& scope, Value& result)
{
    const VarBits thisObject { varTypes.object, reinterpret_cast<std::uint64_t> (static_cast<juce::ReferenceCountedObject*> (&scope.getObject())) };
    auto* variable = name != nullptr ? name->findRootVariable (scope) : nullptr;

    if (auto* known = knownFunction.load (std::memory_order_acquire); known != nullptr && variable != nullptr && variable->holds (*known))
        return callOwnFunction (scope, *known, thisObject, result);

    if (globalFunction != nullptr && variable != nullptr && scope.root.builtins.isOriginal (*variable))
        return callNative (scope, globalFunction, juce::var (&scope.getObject()), result);

    // The function is kept, since it may be replaced while it runs.
    Value functionValue;
    const auto& found = callee.get (scope, functionValue);
    const auto& function = &found == &functionValue.get() ? found : functionValue.copy (found);
    const ObjectKind kind (function);

    if (auto* inlineFunction = kind.getInlineFunction())
        return callInlineFunction (scope, *inlineFunction, result);

    if (auto* object = kind.getFunction(); object != nullptr && object->isPermanent && object->belongsTo (scope.root.home))
        knownFunction.store (object, std::memory_order_release);

    callValue (scope, function, reinterpret_cast<const juce::var&> (thisObject), result);
}

void FunctionCall::callMethod (Scope& scope, Value& result)
{
    Value parentValue;
    const auto& parent = method->parent.get (scope, parentValue);
    const auto isConstant = dynamic_cast<const ConstReference*> (&*method->parent) != nullptr;
    const auto& thisObject = isConstant || &parent == &parentValue.get() ? parent : parentValue.copy (parent);
    const ObjectKind kind (thisObject);

    if (auto* apiObject = kind.getScriptingObject())
        return callApiObject (scope, *apiObject, isConstant, result);

    if (auto* builtin = findBuiltin (scope, thisObject))
        return callNative (scope, builtin, thisObject, result);

    const auto function = findMethod (scope, thisObject);

    if (auto* inlineFunction = ObjectKind (function).getInlineFunction())
        callInlineFunction (scope, *inlineFunction, result);
    else
        callValue (scope, function, thisObject, result);
}

void FunctionCall::callApiObject (Scope& scope, ApiClass& object, bool isConstant, Value& result)
{
    auto slot = knownSlot.load (std::memory_order_relaxed);

    if (! slot.exists() || ! object.isAt (slot, method->child))
    {
        slot = object.findSlot (method->child);
        knownSlot.store (slot, std::memory_order_relaxed);
    }

    const auto numGiven = static_cast<int> (arguments.size());

    const auto getFault = [&] { return object.findWrongCall (method->child, slot, numGiven); };

    // A constant shows the mistake; other values let it pass.
    if (! slot.exists() || numGiven != slot.numArguments)
    {
        if (isConstant)
            location.throwError (getFault());

        ScriptComplaint::add (getFault);
    }

    if (numGiven > ApiClass::maxArguments)
        return;

    ArgumentValues values (ApiClass::maxArguments);

    for (auto& argument : arguments)
        values.add (scope, argument);

    values.pad (static_cast<size_t> (slot.numArguments));
    result.make ([&] { return callApi (location, scope, object, slot, values.data()); });
}

void FunctionCall::callInlineFunction (Scope& scope, InlineFunction::Object& function, Value& result) const
{
    ArgumentValues values (arguments.size());

    for (auto& argument : arguments)
        values.add (scope, argument);

    result.make ([&] { return function.callWithArguments (scope, values.data(), values.size()); });
}

void FunctionCall::callNative (Scope& scope, NativeCall function, const juce::var& thisObject, Value& result) const
{
    ArgumentValues values (arguments.size());

    for (auto& argument : arguments)
        values.add (scope, argument);

    result.make ([&] { return function ({ thisObject, values.data(), values.size() }); });
}

void FunctionCall::callOwnFunction (Scope& scope, FunctionObject& function, const VarBits& thisObject, Value& result) const
{
    FunctionObject::Call call (scope, function, thisObject);

    for (auto& argument : arguments)
    {
        Value surplus;
        auto* parameter = call.addArgument();
        auto& value = parameter != nullptr ? *parameter : surplus;
        argument.getInto (scope, value);
        value.widen();
    }

    call.run (result);
}

void FunctionCall::callValue (Scope& scope, const juce::var& function, const juce::var& thisObject, Value& result) const
{
    auto* const object = ObjectKind (function).getFunction();

    if (object != nullptr && object->belongsTo (scope.root.home))
        return callOwnFunction (scope, *object, bitsOf (thisObject), result);

    ArgumentValues values (arguments.size());

    for (auto& argument : arguments)
        values.add (scope, argument);

    const juce::var::NativeFunctionArgs args (thisObject, values.data(), values.size());

    if (object != nullptr)
    {
        result.make ([&] { return object->invoke (scope, args); });
    }
    else if (function.isMethod())
    {
        result.make ([&] { return function.getNativeFunction() (args); });
    }
    else if (method != nullptr)
    {
        auto* owner = ObjectKind (thisObject).getDynamicObject();

        if (owner == nullptr)
            location.throwError ("Unknown function '" + method->child + "'");

        if (! owner->hasMethod (method->child))
            ScriptComplaint::add ([&] { return "There is no function '" + method->child + "'"; });

        result.make ([&] { return owner->invokeMethod (method->child, args); });
    }
    else
    {
        location.throwError ("This expression is not a function!");
    }
}

//==============================================================================
FunctionCall::NativeCall FunctionCall::findBuiltin (const Scope& scope, const juce::var& thisObject) const noexcept
{
    auto& builtins = scope.root.builtins;

    if (isString (thisObject) && builtins.string.isOriginal() && stringMethod != nullptr)
        return stringMethod;

    if (isArray (thisObject) && builtins.array.isOriginal() && arrayMethod != nullptr)
        return arrayMethod;

    return nullptr;
}

juce::var FunctionCall::findMethod (Scope& scope, const juce::var& thisObject) const
{
    static const juce::Identifier prototypeId ("prototype");
    constexpr int maxPrototypes = 200;

    juce::var function;

    const auto readFrom = [&] (const juce::var& holder, bool evenMethods)
    {
        SharedProperties::Hint hint { 0 };
        auto* object = ObjectKind (holder).getDynamicObject();
        return object != nullptr && SharedProperties (*object).read (method->child, function, hint, evenMethods);
    };

    auto holder = thisObject;

    for (int i = 0; i < maxPrototypes; ++i)
    {
        auto* object = ObjectKind (holder).getDynamicObject();

        if (object == nullptr)
            break;

        if (readFrom (holder, false))
            return function;

        juce::var prototype;
        SharedProperties (*object).read (prototypeId, prototype);
        holder = prototype;
    }

    // A native method of the object itself is called by its name.
    if (auto* object = ObjectKind (thisObject).getDynamicObject(); object != nullptr && object->hasMethod (method->child))
        return {};

    auto& builtins = scope.root.builtins;

    if ((isString (thisObject) && readFrom (builtins.string.get(), true))
         || (isArray (thisObject) && readFrom (builtins.array.get(), true))
         || readFrom (builtins.object.get(), true))
        return function;

    return {};
}

} // namespace orva::script
