#include "studio/playground/PlaygroundRun.h"

#include "base/threads/RunGuarded.h"
#include "snex/runtime/Compiler.h"
#include "snex/testing/TestFileCase.h"

namespace snex::jit
{

PlaygroundRun::PlaygroundRun (GlobalScope& s, DebugHandler& d, CallbackCollection::Listener& listener, std::function<void (const RunOutcome&)> done)
    : Thread ("SnexPlaygroundThread"), scope (s), debugHandler (d), whenDone (std::move (done))
{
    callbacks.listener = &listener;
    scope.addDebugHandler (&debugHandler);      // here, so that the thread finds it in its list
    startThread (Priority::low);
}

PlaygroundRun::~PlaygroundRun()
{
    signalThreadShouldExit();
    notify();

    // The thread may just begin with a program, and reset the flag for it.
    do
        scope.breakpointHandler.abort();
    while (! waitForThreadToExit (5));

    cancelPendingUpdate();
}

void PlaygroundRun::request (const std::function<void (Request&)>& change, const RunSettings& settings)
{
    {
        const juce::ScopedLock sl (lock);

        if (nextRequest == nullptr)
            nextRequest = std::make_unique<Request>();

        change (*nextRequest);
        nextRequest->settings = settings;
        busy = true;
    }

    notify();
}

void PlaygroundRun::compile (const juce::String& code, const ParameterValues& values, const RunSettings& settings)
{
    request ([&] (Request& r) { r.code = code; parameters = values; }, settings);
}

void PlaygroundRun::run (const RunSettings& settings)
{
    request ([] (Request&) {}, settings);
}

void PlaygroundRun::setParameter (const juce::Identifier& name, double value, const RunSettings& settings)
{
    request ([&] (Request&)
    {
        std::erase_if (parameters, [&] (const auto& p) { return p.first == name; });
        parameters.emplace_back (name, value);
    }, settings);
}

void PlaygroundRun::stop()
{
    const juce::ScopedLock sl (lock);
    const auto waiting = std::move (nextRequest);
    busy = isCarryingOut;

    if (isCarryingOut)
    {
        scope.breakpointHandler.abort();
    }
    else if (waiting != nullptr)
    {
        outcomes.push_back ({ "Stopped", {}, {} });
        triggerAsyncUpdate();
    }
}

juce::String PlaygroundRun::getPlace() const
{
    const juce::ScopedLock sl (lock);
    return runningParameter.isValid() ? "parameter callback " + runningParameter : juce::String (sampleIndex.load());
}

//==============================================================================
void PlaygroundRun::run()
{
    while (! threadShouldExit())
    {
        std::unique_ptr<Request> next;

        {
            const juce::ScopedLock sl (lock);
            std::swap (next, nextRequest);
            busy = isCarryingOut = next != nullptr;

            if (isCarryingOut)
            {
                next->parameters = parameters;
                scope.breakpointHandler.abortFlag = false;
                scope.breakpointHandler.running = true;
            }
        }

        if (next != nullptr)
            carryOut (*next);
        else
            wait (-1);
    }
}

void PlaygroundRun::carryOut (const Request& task)
{
    RunOutcome outcome;

    if (! orva::runGuarded ([&] { carryOut (task, outcome); }))
        outcome.message = "There is not enough memory";

    {
        const juce::ScopedLock sl (lock);
        outcomes.push_back (std::move (outcome));
        isCarryingOut = false;
        busy = nextRequest != nullptr;
    }

    triggerAsyncUpdate();
}

void PlaygroundRun::carryOut (const Request& task, RunOutcome& outcome)
{
    if (task.code.has_value())
        compileProgram (*task.code, outcome);

    if (! outcome.program.has_value() || (outcome.program->isNode && outcome.program->object))
    {
        outcome.message = processSignal (task);
        outcome.signal = signal;
    }

    if (wasStopped())
        outcome.message = "Stopped";
    else if (outcome.program.has_value())
        outcome.program->canPlay = outcome.program->object && callbacks.bestCallback[0] != CallbackCollection::None;
}

void PlaygroundRun::handleAsyncUpdate()
{
    std::vector<RunOutcome> done;

    {
        const juce::ScopedLock sl (lock);
        done.swap (outcomes);
    }

    for (const auto& outcome : done)
        whenDone (outcome);
}

//==============================================================================
void PlaygroundRun::compileProgram (const juce::String& code, RunOutcome& outcome)
{
    scope.breakpointHandler.numUsedEntries = 0;

    for (auto& entry : scope.breakpointHandler.entries)
        entry.inUse = false;

    outcome.program.emplace();
    outcome.program->code = code;
    callbacks.obj = {};

    if (code.contains ("BEGIN_TEST_DATA"))
    {
        TestFileCase test (scope, code);
        test.debugHandler = &debugHandler;
        const auto result = test.run();

        outcome.message = result.wasOk() ? juce::String ("Test passed OK") : result.getErrorMessage();
        outcome.program->assembly = test.assembly;
        outcome.program->object = JitObject (test.program);
        callbacks.setupCallbacks();
    }
    else
    {
        compileNode (code, outcome);
    }

    if (auto& object = outcome.program->object)
        object->classScope.createHelpEntries (object->debugEntries);
}

void PlaygroundRun::compileNode (const juce::String& code, RunOutcome& outcome)
{
    Compiler compiler (scope);
    compiler.setDebugHandler (&debugHandler);
    auto& program = *outcome.program;
    const auto compiled = compiler.compileToFunctionClass (code, program.warnings);
    program.isNode = true;
    program.assembly = compiler.getAssemblyCode();
    outcome.message = compiler.getCompileResult().getErrorMessage();

    if (compiler.getCompileResult().wasOk())
        callbacks.obj = program.object = JitObject (compiled);

    callbacks.setupCallbacks();

    if (program.object)
    {
        for (const auto& warning : CallbackCollection::findUncalledFunctions (program.object, code))
        {
            program.warnings.push_back (warning);
            debugHandler.logMessage ("WARNING: " + warning.toString() + "\n");
        }

        std::stable_sort (program.warnings.begin(), program.warnings.end(), [] (auto& a, auto& b) { return a.line < b.line; });
    }

    for (const auto& parameter : callbacks.parameters)
        if (parameter.f)
            program.parameters.push_back (parameter.name);
}

void PlaygroundRun::callParameter (const juce::Identifier& name, double value)
{
    const auto setRunning = [this] (const juce::Identifier& running)
    {
        const juce::ScopedLock sl (lock);
        runningParameter = running;
    };

    setRunning (name);

    for (const auto& parameter : callbacks.parameters)
        if (parameter.name == name && parameter.f)
            parameter.f.call (value);

    setRunning ({});
}

//==============================================================================
void PlaygroundRun::fillSignal (const RunSettings& settings)
{
    const auto length = settings.numSamples;
    signal.setSize (settings.numChannels, length, false, false, true);
    signal.clear();

    for (int i = 0; i < length; ++i)
    {
        const auto position = static_cast<float> (i) / static_cast<float> (length);
        signal.setSample (0, i, settings.signal == RunSettings::Signal::noise ? juce::Random::getSystemRandom().nextFloat()
                              : settings.signal == RunSettings::Signal::ramp ? position
                              : settings.signal == RunSettings::Signal::fastRamp ? std::fmod (position * 30.0f, 1.0f) : 0.0f);
    }

    for (int c = 1; c < settings.numChannels; ++c)
        signal.copyFrom (c, 0, signal, 0, 0, length);
}

juce::String PlaygroundRun::processSignal (const Request& task)
{
    const auto& settings = task.settings;
    const auto kind = static_cast<CallbackCollection::CallbackKind> (callbacks.bestCallback[settings.inBlocks ? 1 : 0]);

    if (kind == CallbackCollection::None)
    {
        signal.setSize (0, 0);
        return "processFrame was not found.";
    }

    fillSignal (settings);
    sampleIndex = 0;

    const auto rate = static_cast<double> (settings.numSamples);

    if (callbacks.prepareFunction)
        callbacks.prepareFunction.call (rate, settings.numSamples, settings.numChannels);

    if (callbacks.resetFunction)
        callbacks.resetFunction.call();

    // Nodes are told them last as well: what they set may depend on the sample rate
    for (const auto& [name, value] : task.parameters)
        callParameter (name, value);

    if (auto* listener = callbacks.listener.get())
        listener->prepare (rate, settings.numSamples, settings.numChannels);

    const auto start = juce::Time::getMillisecondCounterHiRes();

    if (const auto& callback = callbacks.callbacks[static_cast<size_t> (kind)]; settings.inBlocks && kind != CallbackCollection::Frame)
        processChannels (callback, kind);
    else
        processFrames (callback, kind);

    const auto milliseconds = juce::jmax (0.001, juce::Time::getMillisecondCounterHiRes() - start);      // the clock has steps

    return "Compiled OK. Speed: " + juce::String (settings.numSamples / 44100.0 * 1000.0 / milliseconds, 1) + "x realtime";
}

/** Gives the callback whole channels, one after the other. */
void PlaygroundRun::processChannels (const FunctionEntry& callback, CallbackCollection::CallbackKind kind)
{
    const auto numSamples = signal.getNumSamples();

    for (int c = 0; c < signal.getNumChannels() && ! wasStopped(); ++c)
    {
        auto* channel = signal.getWritePointer (c);
        TypedValue block (channel, numSamples);

        if (kind == CallbackCollection::Channel)
            callback.call (&block, c);
        else
            for (sampleIndex = 0; sampleIndex < numSamples && ! wasStopped(); ++sampleIndex)
                channel[sampleIndex] = callback.call<float> (channel[sampleIndex]);
    }
}

/** Gives it the first sample of all channels, then the next. */
void PlaygroundRun::processFrames (const FunctionEntry& callback, CallbackCollection::CallbackKind kind)
{
    const auto numChannels = signal.getNumChannels();
    auto* const* channels = signal.getArrayOfWritePointers();
    std::array<float, 2> frame {};

    for (int i = 0; i < signal.getNumSamples() && ! wasStopped(); ++i)
    {
        sampleIndex = i;

        for (int c = 0; c < numChannels; ++c)
        {
            if (kind == CallbackCollection::Frame)
            {
                frame[static_cast<size_t> (c)] = channels[c][i];
            }
            else if (kind == CallbackCollection::Sample)
            {
                channels[c][i] = callback.call<float> (channels[c][i]);
            }
            else
            {
                TypedValue block (channels[c] + i, 1);
                callback.call (&block, c);
            }
        }

        if (kind == CallbackCollection::Frame)
        {
            callbacks.processFrame (callback.object, frame.data(), numChannels);

            for (int c = 0; c < numChannels; ++c)
                channels[c][i] = frame[static_cast<size_t> (c)];
        }
    }
}

} // namespace snex::jit
