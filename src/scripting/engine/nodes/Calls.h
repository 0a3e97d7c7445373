#pragma once

#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/builtins/BuiltinClass.h"
#include "scripting/engine/nodes/ArgumentValues.h"
#include "scripting/engine/root/InlineFunction.h"

namespace orva::script
{

class DotOperator;
class FunctionObject;
class UnqualifiedName;

/** Tells what the call or assignment at that place complains of. */
void tellComplaints (const CodeLocation&, const Scope&);

/** Class.function (...): everything about it is known when the script is parsed. */
class ApiCall final : public Expression
{
public:
    /** With as many arguments as the function takes. */
    ApiCall (const CodeLocation& l, ApiClass& c, ApiClass::Slot s, ArgumentList a)
        : Expression (l), apiClass (&c), slot (s), arguments (std::move (a)) {}

    const juce::var& evaluate (Scope&, Value& newValue) override;

private:
    const juce::ReferenceCountedObjectPtr<ApiClass> apiClass;
    const ApiClass::Slot slot;
    const ArgumentList arguments;
};

/** function (...) and object.method (...). What is called is found out at run time; what the name means in the built-in classes
    is looked up while parsing. */
class FunctionCall final : public Expression
{
public:
    FunctionCall (const CodeLocation&, ExpPtr callee, ArgumentList);

    const juce::var& evaluate (Scope&, Value& newValue) override;

private:
    using NativeCall = NativeMethod::Call;

    void callFunction (Scope&, Value& result);
    void callMethod (Scope&, Value& result);
    void callApiObject (Scope&, ApiClass&, bool isConstant, Value& result);
    void callInlineFunction (Scope&, InlineFunction::Object&, Value& result) const;
    void callNative (Scope&, NativeCall, const juce::var& thisObject, Value& result) const;
    void callValue (Scope&, const juce::var& function, const juce::var& thisObject, Value& result) const;
    void callOwnFunction (Scope&, FunctionObject&, const VarBits& thisObject, Value& result) const;

    /** The method for a text or array, while no script has changed the built-in classes; else null. */
    NativeCall findBuiltin (const Scope&, const juce::var& thisObject) const noexcept;

    /** The function that an object, its prototypes and then the built-in classes have under the name; void when none has. */
    juce::var findMethod (Scope&, const juce::var& thisObject) const;

    const Operand callee;
    const ArgumentList arguments;

    // How the callee is written. Both are null for any other expression.
    const DotOperator* const method;
    UnqualifiedName* const name;

    const NativeCall stringMethod, arrayMethod, globalFunction;

    /** The last function that was called here under a name of the root, if the script keeps it anyway. */
    std::atomic<FunctionObject*> knownFunction { nullptr };

    /** Where the last API object that was called here keeps the method. */
    std::atomic<ApiClass::Slot> knownSlot { ApiClass::Slot() };
};

} // namespace orva::script
