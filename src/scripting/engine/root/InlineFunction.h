#pragma once

#include "base/debug/DebugableObjectBase.h"
#include "base/variables/VarSlot.h"
#include "scripting/engine/nodes/ArgumentValues.h"
#include "scripting/engine/root/CyclicReferenceCheckBase.h"
#include "scripting/engine/root/FunctionBody.h"
#include "scripting/engine/root/HomeScript.h"

namespace orva::script
{

class FunctionRun;

/** A named function for real-time code: fixed parameters and local variables, no scope of its own, no allocation in a call. */
struct InlineFunction
{
    class Object;
    class FunctionCall;
    class ParameterReference;
};

class InlineFunction::Object : public juce::DynamicObject,
                               public DebugableObject,
                               public CyclicReferenceCheckBase
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Object>;

    /** The function belongs to the script of that root. */
    Object (const juce::Identifier& name, const std::vector<juce::Identifier>& parameterNames, RootObject&, const Location&);
    ~Object() override;

    /** Runs the body with these values, in the function's own script; those beyond the parameter count are ignored. */
    juce::var callWithArguments (Scope&, const juce::var* arguments, int numArguments);

    int getNumParameters() const noexcept               { return static_cast<int> (parameters.size()); }

    //==============================================================================
    juce::Identifier getObjectName() const override     { static const juce::Identifier id ("InlineFunction"); return id; }
    juce::Identifier getInstanceName() const override   { return name; }
    juce::String getDebugName() const override          { return signature; }
    juce::String getDebugValue() const override         { return getTextForValue (lastReturnValue.get()); }
    juce::String getDebugDataType() const override      { return "function"; }
    juce::AttributedString getDescription() const override;
    Location getLocation() const override               { return location; }

    /** Nothing to walk through: the values of parameters and locals belong to running calls, and none runs during the check. */
    bool checkOwnReferences (ThreadData&, const juce::Identifier&) override    { return true; }

    //==============================================================================
    const juce::Identifier name;
    const std::vector<LaneVariable> parameters;
    const juce::String signature;           /**< name and parameters as they are written */
    juce::String comment;
    ReplaceableBody body;                   /**< set when the definition is parsed; until then a call does nothing */

private:
    friend class FunctionCall;

    /** The value that the body returns, or undefined. */
    const juce::var& perform (const FunctionRun&, Value& newValue);

    const HomeScript::Ptr home;
    const Place running;
    VarSlot lastReturnValue;
    const Location location;
};

/** A call that names the function. */
class InlineFunction::FunctionCall final : public Expression
{
public:
    /** A call may not be among its own arguments, as in f (f (1)): then the body finds no parameters. */
    FunctionCall (const CodeLocation&, Object&, ArgumentList, bool isItsOwnArgument);

    const juce::var& evaluate (Scope&, Value& newValue) override;

private:
    const Object::Ptr function;
    const ArgumentList arguments;           /**< one for each parameter */
    const bool hasParameters;
};

/** A parameter inside the body. */
class InlineFunction::ParameterReference final : public Expression
{
public:
    ParameterReference (const CodeLocation& l, Place p) : Expression (l), place (p) {}

    Place getPlace() const override         { return place; }
    bool isSimple() const override          { return true; }

    /** Reached only when no call is running. */
    const juce::var& evaluate (Scope& scope, Value&) override
    {
        const auto& value = place.in (scope.origins);

        if (! isPresent (value))
            location.throwError ("Accessing parameter reference outside the function call");

        return value;
    }

private:
    const Place place;
};

} // namespace orva::script
