#pragma once

#include "base/debug/DebugableObjectBase.h"
#include "scripting/engine/root/CyclicReferenceCheckBase.h"
#include "scripting/engine/root/HomeScript.h"
#include "scripting/engine/run/Scope.h"
#include "scripting/engine/run/Value.h"

namespace orva::script
{

class BlockStatement;

/** The name with its parameters: "f(a, b)". */
juce::String makeSignature (const juce::Identifier& name, const std::vector<juce::Identifier>& parameters);

/** "Description: ", the comment and the parameter names, as tooltips show them. */
juce::AttributedString describeFunction (const juce::String& comment, const std::vector<juce::Identifier>& parameters);

/** The value of a function literal. Its code sees the variables of its caller, not those around its definition. */
class FunctionObject : public juce::DynamicObject,
                       public DebugableObject,
                       public CyclicReferenceCheckBase
{
public:
    /** The function runs in the script that it belongs to, whoever calls it. */
    explicit FunctionObject (HomeScript::Ptr);
    ~FunctionObject() override;

    /** Runs a call; missing arguments are undefined. The result is void unless the body returns a value. */
    juce::var invoke (const Scope& caller, const juce::var::NativeFunctionArgs&);

    bool belongsTo (const HomeScript::Ptr& script) const noexcept   { return home == script; }

    /** Whether the script itself keeps the function for as long as it lives. */
    bool isPermanent = false;

    /** A call from the function's own script, step by step: set the arguments, then run. The function must be kept alive. */
    class Call
    {
    public:
        /** `thisObject` has to live as long as the call. */
        Call (const Scope& caller, FunctionObject&, const VarBits& thisObject);
        ~Call();

        /** Room for the next argument, or null when there is no further parameter. */
        Value* addArgument() noexcept;

        /** Arguments that were not set are undefined. */
        void run (Value& result);

    private:
        const Scope& caller;
        FunctionObject& function;
        FunctionFrame::Ptr frame;
        size_t numArguments = 0;

        JUCE_DECLARE_NON_COPYABLE (Call)
    };

    /** A function with the same code; it has neither properties nor comment. */
    juce::DynamicObject::Ptr clone() override;
    void writeAsJSON (juce::OutputStream&, int indentLevel, bool allOnOneLine, int maximumDecimalPlaces) override;

    //==============================================================================
    juce::Identifier getObjectName() const override         { static const juce::Identifier id ("Function"); return id; }
    juce::String getDebugName() const override              { return signature; }
    juce::String getDebugValue() const override             { return {}; }
    juce::String getDebugDataType() const override          { return "function"; }
    juce::AttributedString getDescription() const override  { return describeFunction (comment, parameters); }

    void prepareForCheck() override                         { cycleCheckPrepared = true; }
    bool checkOwnReferences (ThreadData&, const juce::Identifier& path) override;

    //==============================================================================
    juce::String functionCode;                  /**< the definition after the keyword "function" */
    std::vector<juce::Identifier> parameters;
    FrameLayout::Ptr layout;                    /**< starts with "this" and the parameters */
    std::shared_ptr<BlockStatement> body;       /**< shared by clones */
    juce::String comment, signature;
    juce::var scopeValue;                       /**< an object that the function keeps */

private:
    const HomeScript::Ptr home;
    bool cycleCheckPrepared = false;
};

} // namespace orva::script
