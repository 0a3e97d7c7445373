#pragma once

#include "base/debug/ApiProviderBase.h"
#include "base/threads/Relaxed.h"
#include "base/threads/WeakReference.h"
#include "scripting/engine/root/RootObject.h"

namespace orva
{

/** A script with its variables, functions and callbacks. A script module makes a new engine for every compilation:

        auto engine = std::make_unique<OrvaJavascriptEngine> (module, environment);
        engine->registerApiClass (new SynthApi (...));
        engine->setGlobals (sharedVariables);
        engine->addCallback ("onNoteOn", 0, blockMilliseconds);
        auto result = engine->execute (code, true, "onInit");

    Native code calls into the script from any thread; see ScriptEnvironment for what the calling thread must hold. An error of
    the script ends the call and becomes the text of its result. */
class OrvaJavascriptEngine : public ApiProviderBase
{
public:
    using RootObject = script::RootObject;
    using Breakpoint = script::Breakpoint;
    using CyclicReferenceCheckBase = script::CyclicReferenceCheckBase;

    OrvaJavascriptEngine (JavascriptProcessor* owner, ScriptEnvironment::Ptr);

    /** Stops whatever still runs. */
    ~OrvaJavascriptEngine() override;

    //==============================================================================
    // Set-up, before the script is parsed

    /** Makes the class known under its object name. The engine shares its ownership. */
    void registerApiClass (ApiClass*);

    /** The file that holds the script, for reports. */
    void setScriptName (const juce::String& name)           { root->specialData.scriptName = name; }

    /** The `global` variables, which scripts also see as "Globals". */
    void setGlobals (VariableObject::Ptr);

    /** The index of a callback is the number of those added before. */
    void addCallback (const juce::Identifier& id, int numParameters, double blockMilliseconds);

    //==============================================================================
    /** Runs code at the top level. Only with `allowConstDeclarations` may it declare namespaces, constants, registers and inline
        functions. `callbackId` is named in the error text. Where a call takes a `report`, it also tells why and where the code has stopped,
        as compilers write it: "Sound.js:12:5: Found ...". */
    juce::Result execute (const juce::String& code, bool allowConstDeclarations, const juce::Identifier& callbackId, juce::String* report = nullptr);

    /** Runs a callback that the script defines. */
    juce::var runCallbackByIndex (int callbackIndex, std::span<const juce::var> arguments = {}, juce::Result* = nullptr, juce::String* report = nullptr);

    /** True when the script defines the callback with a body worth running. */
    bool isCallbackDefined (int callbackIndex) const;

    /** Calls an inline function that takes as many arguments as are given. */
    juce::var runInlineFunction (const juce::var& function, const juce::var* arguments, int numArguments, juce::Result* = nullptr, juce::String* report = nullptr);

    /** Calls any script function, such as what a panel draws. Many who call keep its errors to themselves: where instruments are made they are
        told once. */
    juce::var callExternalFunction (const juce::var& function, const juce::var::NativeFunctionArgs&, juce::Result* = nullptr);

    /** The same for native code that is itself called by a script: errors go on to that script. */
    juce::var invokeFunctionVar (const juce::var& function, const juce::var::NativeFunctionArgs&);

    /** The value of one expression; void when it fails. */
    juce::var evaluate (const juce::String& code, juce::Result* = nullptr);

    //==============================================================================
    /** Ends running scripts with an error and lets nothing start again; waits until they have ended. */
    void stop()                                             { root->stop(); }

    /** For native functions that take long. */
    bool isStopping() const noexcept                        { return root->isStopping(); }

    /** Gives the script that runs on this thread more time. */
    void extendTimeout (int milliseconds)                   { root->extendDeadline (milliseconds * 0.001); }

    /** A run ends after 10 seconds, or after this time if it is longer, and on the audio thread after half a second. */
    void setMaximumExecutionTime (double seconds);

    //==============================================================================
    RootObject& getRootObject() const noexcept              { return *root; }

    /** The inline function of a name such as "f" or "Namespace.f"; an object value without an object when there is none. */
    static juce::var findInlineFunction (juce::DynamicObject* root, const juce::Identifier& name);

    /** The names of the inline functions with that number of parameters, or of all for -1. */
    static juce::StringArray getInlineFunctionNames (juce::DynamicObject* root, int numArguments = -1);

    //==============================================================================
    int getNumDebugObjects() const override;
    DebugInformationBase* getDebugInformation (int index) override;
    void getColourAndLetterForType (int type, juce::Colour&, char& letter) override;
    juce::String evaluateForDebugger (const juce::String& token) override;
    DebugableObjectBase* getDebugObject (const juce::String& token) override;

    /** Makes the debugger's rows anew; call it after each compilation. */
    void rebuildDebugInformation();

    /** These are told about breakpoints. */
    void addBreakpointListener (Breakpoint::Listener* listener)     { hitListeners.add (listener); }

    /** Selects the longer form of error texts. */
    void setCallStackEnabled (bool shouldBeEnabled)                 { root->specialData.callStackEnabled = shouldBeEnabled; }

    /** Set while the script's "onInit" runs. */
    Relaxed<bool> runningInit { false };

private:
    /** Runs the function, and turns what it throws into the failure text of a result. */
    template <typename Function>
    juce::var catchErrors (const juce::Identifier& callbackId, juce::Result*, juce::String* report, Function&&);

    script::Callback* getCallback (int index) const     { return root->specialData.callbacks[index].get(); }

    const RootObject::Ptr root;
    juce::var foundValue;                                   // keep what getDebugObject has handed out last
    std::unique_ptr<DebugableObjectBase> foundObject;
    juce::Array<WeakReference<Breakpoint::Listener>> hitListeners;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (OrvaJavascriptEngine)
};

} // namespace orva
