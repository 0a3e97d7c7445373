#pragma once

#include <array>
#include <set>
#include "scripting/engine/ScriptEnvironment.h"
#include "scripting/engine/builtins/BuiltinClass.h"
#include "scripting/engine/lang/Breakpoint.h"
#include "scripting/engine/root/FunctionObject.h"
#include "scripting/engine/root/HomeScript.h"
#include "scripting/engine/root/OrvaSpecialData.h"

namespace orva::script
{

class ExpressionTreeBuilder;

/** The outermost scope of a script: its variables, the global functions and the built-in classes, and in `specialData` all
    that names are bound to while the script is parsed.

    Everything that runs script code makes a Run first. */
class RootObject : public VariableObject,
                   public CyclicReferenceCheckBase
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<RootObject>;

    // The names by which these are known outside.
    using Statement = script::Statement;
    using Expression = script::Expression;
    using Scope = script::Scope;
    using Error = script::Error;
    using Callback = script::Callback;
    using FunctionObject = script::FunctionObject;
    using InlineFunction = script::InlineFunction;
    using JavascriptNamespace = script::JavascriptNamespace;
    using OrvaSpecialData = script::OrvaSpecialData;
    using ExpressionTreeBuilder = script::ExpressionTreeBuilder;

    explicit RootObject (ScriptEnvironment::Ptr);
    ~RootObject() override;

    /** An entry from native code, in the lane of the calling thread. Its scope is the root's. */
    class Run
    {
    public:
        /** Throws a juce::String when the engine is stopped, or when another thread is in the lane of the audio thread. */
        explicit Run (RootObject&);
        ~Run();

    private:
        LaneState& lane;
        LaneState::Entry entry;

    public:
        Scope scope;
    };

    /** Runs a list of statements. The pre-parse makes it possible to declare constants, registers, namespaces and inline
        functions in the code. */
    void execute (const juce::String& code, bool allowConstDeclarations);

    /** The value of one expression. */
    juce::var evaluate (const juce::String& code);

    //==============================================================================
    /** Ends whatever runs with an error, waits until it has ended, and lets nothing start again. */
    void stop();
    bool isStopping() const noexcept        { return lanes[0].isStopRequested(); }

    /** True while any thread runs a script. */
    bool isRunning() const noexcept;

    /** True when the caller was itself called by this script. */
    bool isRunningOnThisThread() const noexcept;

    /** Gives the script that runs in the calling thread's lane more time. */
    void extendDeadline (double seconds);

    /** The place as messages name it. */
    juce::String describe (const CodeLocation&) const;

    /** Tells the script's maker once what is wrong at a place, however often it happens there. */
    void reportOnce (const CodeLocation&, const juce::String& text, bool isWarning = false);
    void reportOnce (const juce::String& textWithPlace, bool isWarning = false);

    /** How long a run may take at most, in seconds. */
    std::atomic<double> secondsAllowed { 10.0 }, secondsAllowedForAudio { 0.5 };

    /** Releases all values and functions, which may refer back to the engine. Nothing may run any more. */
    void clear();

    //==============================================================================
    bool checkOwnReferences (ThreadData&, const juce::Identifier& path) override;

    LaneMemory memory;

private:
    std::array<LaneState, numLanes> lanes { LaneState (Lane::audio), LaneState (Lane::message), LaneState (Lane::background) };
    Constant::Retired retiredConstants;

    /** The code that may declare things stays: functions that are written in it may be known to native code only. */
    std::vector<std::unique_ptr<BlockStatement>> declaringCode;

    /** Only one thread at a time enters names. */
    juce::CriticalSection parseLock;

    juce::CriticalSection reportLock;
    std::set<juce::String> reports;

    LaneState& getLane (Lane lane) noexcept     { return lanes[static_cast<size_t> (lane)]; }
    void releaseRetired() noexcept;

public:
    const ScriptEnvironment::Ptr environment;
    const HomeScript::Ptr home { new HomeScript (*this) };      // what the functions know of this script
    OrvaSpecialData specialData;
    Builtins builtins;
};

} // namespace orva::script
