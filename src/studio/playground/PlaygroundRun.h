#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include <optional>
#include "snex/runtime/CallbackCollection.h"
#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

/** How a node's code is tried. */
struct RunSettings
{
    enum class Signal { silence = -1, noise, ramp, fastRamp };

    Signal signal = Signal::silence;
    int numChannels = 1, numSamples = 16;
    bool inBlocks = false;
};

/** The result of a compile. */
struct CompiledProgram
{
    juce::String code, assembly;
    JitObject object;                               /**< empty after an error */
    std::vector<juce::Identifier> parameters;       /**< of a node */
    std::vector<CompilerWarning> warnings;
    bool isNode = false;
    bool canPlay = false;                           /**< it compiles, its run has come to an end, and a node has a callback for the signal */
};

struct RunOutcome
{
    juce::String message;
    juce::AudioBuffer<float> signal;                /**< without channels unless callbacks have run */
    std::optional<CompiledProgram> program;         /**< if it was compiled anew */
};

/** Compiles programs and runs them on a thread of its own, so that one that computes for hours, or is halted at a breakpoint, can be
    stopped. Deleting this stops it, too.

    A program with a test header runs as a test. All others are the code of a node: their callbacks process a test signal. */
class PlaygroundRun final : private juce::Thread,
                            private juce::AsyncUpdater
{
public:
    /** Reports on the message thread. All arguments must outlive this. */
    PlaygroundRun (GlobalScope&, DebugHandler&, CallbackCollection::Listener&, std::function<void (const RunOutcome&)> whenDone);
    ~PlaygroundRun() override;

    using ParameterValues = std::vector<std::pair<juce::Identifier, double>>;

    /** These return at once. What is asked for while a program runs comes after it. */
    void compile (const juce::String& code, const ParameterValues&, const RunSettings&);
    void run (const RunSettings&);
    void setParameter (const juce::Identifier& name, double value, const RunSettings&);

    void stop();
    bool isBusy() const noexcept                        { return busy; }

    /** "parameter callback Gain", or the number of the sample that is processed. */
    juce::String getPlace() const;
    int getSampleIndex() const noexcept                 { return sampleIndex; }

    /** Only while the program is halted. */
    const juce::AudioBuffer<float>& getSignal() const noexcept      { return signal; }

private:
    struct Request
    {
        std::optional<juce::String> code;
        ParameterValues parameters;
        RunSettings settings;
    };

    void request (const std::function<void (Request&)>& change, const RunSettings&);
    void run() override;
    void carryOut (const Request&);
    void carryOut (const Request&, RunOutcome&);
    void compileProgram (const juce::String& code, RunOutcome&);
    void compileNode (const juce::String& code, RunOutcome&);
    void callParameter (const juce::Identifier& name, double value);
    juce::String processSignal (const Request&);
    void fillSignal (const RunSettings&);
    void processChannels (const FunctionEntry& callback, CallbackCollection::CallbackKind);
    void processFrames (const FunctionEntry& callback, CallbackCollection::CallbackKind);
    bool wasStopped() const noexcept                    { return scope.breakpointHandler.abortFlag; }
    void handleAsyncUpdate() override;

    GlobalScope& scope;
    DebugHandler& debugHandler;
    const std::function<void (const RunOutcome&)> whenDone;

    juce::CriticalSection lock;                 // for these
    std::unique_ptr<Request> nextRequest;
    ParameterValues parameters;                 // those that were turned
    std::vector<RunOutcome> outcomes;
    juce::Identifier runningParameter;
    bool isCarryingOut = false;

    std::atomic<bool> busy { false };
    std::atomic<int> sampleIndex { 0 };

    // Of the thread
    CallbackCollection callbacks;
    juce::AudioBuffer<float> signal;
};

} // namespace snex::jit
