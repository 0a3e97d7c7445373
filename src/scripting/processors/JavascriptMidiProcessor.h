#pragma once

#include "base/notices/LockfreeAsyncUpdater.h"
#include "base/threads/LockfreeQueue.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ScriptBaseMidiProcessor.h"

namespace orva
{

/** The module "ScriptProcessor": a script that sees every event of its synthesiser, changes and adds notes, and may declare the
    interface of the instrument.

    Its callbacks run on the audio thread, unless the script defers them: then they follow on the scripting thread and can only
    look at the events. */
class JavascriptMidiProcessor : public ScriptBaseMidiProcessor,
                                public JavascriptProcessor,
                                private juce::Timer
{
public:
    JavascriptMidiProcessor (MainController*, const juce::String& id);
    ~JavascriptMidiProcessor() override;

    static juce::Identifier getClassType()                  { return "ScriptProcessor"; }
    juce::Identifier getType() const override               { return getClassType(); }
    juce::String getDescription() const override            { return "MIDI Processor that allows scripting."; }
    juce::Path getSymbol() const override                   { return createScriptSymbol(); }

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    void processEvent (OrvaEvent&) override;

    bool keepsNotes() const override                        { return true; }

    using JavascriptProcessor::getSnippet;
    SnippetDocument* getSnippet (int index) override;
    int getNumSnippets() const override                     { return numCallbacks; }

    //==============================================================================
    // Set by functions that scripts call

    /** The first module whose script asks for it shows the instrument's interface. Forgotten by every compilation. */
    void setIsFront (bool shouldBeFront) noexcept           { front = shouldBeFront; }
    bool isFront() const override                           { return front; }

    /** The modules that show the instrument's interface, in the order of the tree. Nearly always there is one. */
    static std::vector<JavascriptMidiProcessor*> findFrontModules (MainController&);

    /** Moves the callbacks off the audio thread. A running timer of the synthesiser is given back. */
    void deferCallbacks (bool shouldBeDeferred);
    bool isDeferred() const noexcept                        { return deferred; }

    /** The timer of a script whose callbacks are deferred. */
    void startDeferredTimer (double seconds);
    void stopDeferredTimer();
    bool isDeferredTimerRunning() const noexcept            { return deferredInterval > 0; }
    double getDeferredTimerInterval() const noexcept        { return deferredInterval * 0.001; }

    /** The state of these modules becomes a part of user presets. An empty name forgets them. */
    void addModuleStateToUserPreset (const juce::String& moduleId);
    juce::StringArray getModulesInUserPreset() const override;

private:
    class DeferredExecutioner;

    void registerApiClasses (OrvaJavascriptEngine&) override;
    void runEventCallback (OrvaEvent&);
    void runTimerCallback (OrvaEvent&);
    void runDeferredEvent (const OrvaEvent&);
    void postDeferred (std::function<void (JavascriptMidiProcessor&)>);
    void timerCallback() override;

    std::array<SnippetDocument, numCallbacks> snippets;
    juce::ReferenceCountedObjectPtr<ScriptingApi::Message> message;
    juce::CriticalSection messageLock;      // held while it stands for an event
    juce::ReferenceCountedObjectPtr<ScriptingApi::Synth> synth;
    void stopTimers();

    std::atomic<bool> front { false }, deferred { false }, timerCallbackWaits { false };
    std::atomic<int> deferredInterval { 0 };    // in milliseconds, 0 when stopped: JUCE's timer can't be asked on other threads
    juce::CriticalSection deferredTimerLock;

    juce::CriticalSection userPresetLock;
    juce::StringArray modulesInUserPreset;

    std::unique_ptr<DeferredExecutioner> deferredExecutioner;
};

} // namespace orva
