#pragma once

#include <memory>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_data_structures/juce_data_structures.h>
#include <juce_events/juce_events.h>
#include "base/threads/WeakReference.h"
#include "core/controller/ControllerParts.h"
#include "core/controller/FontRegistry.h"
#include "core/controller/GlobalScriptCompileBroadcaster.h"
#include "core/controller/OverlayMessageBroadcaster.h"
#include "core/controller/ThreadWithQuasiModalProgressWindow.h"
#include "core/threads/GlobalAsyncModuleHandler.h"
#include "core/threads/KillStateHandler.h"
#include "core/threads/LockHelpers.h"

namespace juce { class AudioProcessor; }

namespace orva
{

class AutoSaver;
class BlockRenderer;
class CodeHandler;
class ControlSelection;
class ControlledObject;
class CustomKeyboardState;
class DebugLogger;
class EventIdTable;
class ExpansionHandler;
class GlobalSettingManager;
class HostBlockAdapter;
class HostTransport;
class JavascriptThreadPool;
class LockFreeDispatcher;
class MacroManager;
class MessageThreadBin;
class ModulatorSynthChain;
class OrvaEvent;
class PooledUIUpdater;
class RLottieManager;
class ProcessorChangeHandler;
class RootChain;
class SampleManager;
class SampleThreadPool;
class TempoListener;
class UserPresetHandler;
class UserPrompt;
class VariableObject;

/** The hub of one instrument instance: it owns the services that all modules and the interface share.

    Everything reaches it through ControlledObject. Each service is described in its own header. */
class MainController : public GlobalScriptCompileBroadcaster,
                       public FontRegistry,
                       public OverlayMessageBroadcaster,
                       public ThreadWithQuasiModalProgressWindow::Holder,
                       private juce::Timer
{
public:
    using CodeHandler = orva::CodeHandler;
    using EventIdTable = orva::EventIdTable;
    using GlobalAsyncModuleHandler = orva::GlobalAsyncModuleHandler;
    using KillStateHandler = orva::KillStateHandler;
    using LockFreeDispatcher = orva::LockFreeDispatcher;
    using ProcessorChangeHandler = orva::ProcessorChangeHandler;
    using SampleManager = orva::SampleManager;
    using UserPresetHandler = orva::UserPresetHandler;

    /** Starts both worker threads. The settings must outlive the controller. Hold a juce::MessageManagerLock while an
        instance is created, restored and destroyed. */
    explicit MainController (GlobalSettingManager&, ControllerParts = {});
    ~MainController() override;

    //==============================================================================
    /** The root of the module tree as the services see it: null until the instance has built it, and again from the
        moment it is torn down. The owner of the root chain sets it. */
    RootChain* getRootChain() const noexcept                            { return rootChain.load(); }
    void setRootChain (RootChain*);

    /** The root chain when it is a synthesiser, as in every instrument. */
    ModulatorSynthChain* getMainSynthChain() noexcept                   { return mainSynthChain.load(); }
    const ModulatorSynthChain* getMainSynthChain() const noexcept       { return mainSynthChain.load(); }

    /** Takes all modules out of the tree and forgets what belongs to the preset: once the instrument is silent, or at once
        while the instance is being destroyed. */
    void clearPreset();

    /** The plug-in's processor; null in a headless instance. */
    virtual juce::AudioProcessor* getAudioProcessor()    { return nullptr; }

    //==============================================================================
    PooledUIUpdater& getUIUpdater() noexcept                          { return *uiUpdater; }
    JavascriptThreadPool& getJavascriptThreadPool() noexcept          { return *javascriptThreadPool; }
    CodeHandler& getCodeHandler() noexcept                            { return *codeHandler; }
    EventIdTable& getEventIdTable() noexcept                          { return *eventIdTable; }
    LockFreeDispatcher& getLockFreeDispatcher() noexcept              { return *lockFreeDispatcher; }
    ProcessorChangeHandler& getProcessorChangeHandler() noexcept      { return *processorChangeHandler; }
    CustomKeyboardState& getKeyboardState() noexcept                  { return *keyboardState; }
    SampleManager& getSampleManager() noexcept                        { return *sampleManager; }
    SampleThreadPool& getSampleThreadPool() noexcept;
    MacroManager& getMacroManager() noexcept                          { return *macroManager; }
    KillStateHandler& getKillStateHandler() noexcept                  { return *killStateHandler; }
    const KillStateHandler& getKillStateHandler() const noexcept      { return *killStateHandler; }
    GlobalAsyncModuleHandler& getGlobalAsyncModuleHandler() noexcept  { return *asyncModuleHandler; }
    MessageThreadBin& getMessageThreadBin() noexcept                  { return *messageThreadBin; }
    HostTransport& getHostTransport() noexcept                        { return *hostTransport; }
    BlockRenderer& getBlockRenderer() noexcept                        { return *blockRenderer; }
    HostBlockAdapter& getHostBlockAdapter() noexcept                  { return *hostBlockAdapter; }
    DebugLogger& getDebugLogger() noexcept                            { return *debugLogger; }
    ExpansionHandler& getExpansionHandler() noexcept                  { return *expansionHandler; }
    UserPresetHandler& getUserPresetHandler() noexcept                { return *userPresetHandler; }

    /** For everything that the user is told or asked. Message thread. */
    UserPrompt& getUserPrompt() noexcept                              { return *userPrompt; }

    /** The instrument's documentation, made on first use; null in a headless instance. Message thread. */
    MarkdownDatabaseHolder* getProjectDocHolder();

    /** Documents that came with the instrument; invalid without them. */
    const juce::ValueTree& getEmbeddedDocumentation() const noexcept  { return embeddedDocumentation; }
    void setEmbeddedDocumentation (const juce::ValueTree& documents)  { embeddedDocumentation = documents; }

    GlobalSettingManager& getGlobalSettingManager() noexcept          { return settings; }
    AutoSaver& getAutoSaver() noexcept                                { return *autoSaver; }

    const ControllerParts& getParts() const noexcept                  { return parts; }

    /** Null until RLottieManager::getOrCreate has made it. */
    std::unique_ptr<RLottieManager>& getAnimationManager() noexcept   { return animationManager; }

    /** The variables that all scripts share as "Globals". */
    VariableObject& getGlobalVariables() noexcept                     { return *globalVariables; }

    /** The controls that an instrument maker works on. */
    ControlSelection& getControlSelection() noexcept                  { return *controlSelection; }

    /** For changes of controls. Changes within half a second form one step. */
    juce::UndoManager& getControlUndoManager() noexcept               { return controlUndoManager; }

    //==============================================================================
    /** The audio lock. The block step only tries it and is silent when it is taken: hold it for pointer swaps. */
    LockHelpers::Mutex& getLock() noexcept;

    /** Held while the module tree is walked or changed; taken before the audio lock. */
    LockHelpers::Mutex& getIteratorLock() noexcept       { return iteratorLock; }

    //==============================================================================
    /** The tempo that modules follow, in beats per minute: the override when there is one, else what the host reports. */
    double getHostTempo() const noexcept;

    /** Overrides the host's tempo, within 32 and 280; 0 or less follows the host again. */
    void setHostBpm (double newTempo);

    /** A listener hears of changes only: ask getHostTempo for the present tempo. Remove it before it dies. */
    void addTempoListener (TempoListener*);
    void removeTempoListener (TempoListener*);

    /** Audio thread: the host's transport at the start of the present block. */
    const juce::AudioPlayHead::CurrentPositionInfo& getHostPosition() const noexcept;

    //==============================================================================
    /** Any thread but the audio thread, before the first block and whenever the host's values change. */
    void prepareForPlayback (double sampleRate, int samplesPerBlock);

    /** Audio thread: replaces the audio by what the instrument plays to the messages. Takes blocks of any length up to the
        prepared one; for longer ones ask the HostBlockAdapter, which tells how far into the host's block each part begins. */
    void renderBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&, int offsetInHostBlock = 0);

    /** The largest block that renderBlock takes; 0 before the preparation. */
    int getHostBlockSize() const noexcept;

    /** The root chain has changed the number of channels that it renders. */
    void setNumInternalChannels (int numChannels);

    /** True while the host renders offline. Not on the audio thread. */
    void setNonRealtime (bool);

    /** Seconds of audio rendered so far. */
    double getUptime() const noexcept;

    /** Any thread, after something was set that sounding voices may depend on: those at rest look again. */
    void wakeVoices() noexcept                           { ++numWakings; }
    juce::uint32 getNumWakings() const noexcept          { return numWakings; }

    /** Any thread: the next block starts with an all-notes-off. */
    void allNotesOff() noexcept;

    /** Multiplies the pitch of each voice that starts. */
    double getGlobalPitchFactor() const noexcept         { return globalPitchFactor.load(); }
    void setGlobalPitchFactor (double factor) noexcept   { globalPitchFactor = factor; }

    /** What the interface's look asks for functions of the script; null when there are none. Any thread. */
    void setCurrentScriptLookAndFeel (juce::ReferenceCountedObjectPtr<juce::ReferenceCountedObject>);
    juce::ReferenceCountedObjectPtr<juce::ReferenceCountedObject> getCurrentScriptLookAndFeel() const;

    /** The font that "Default" stands for, and that the interface's look uses; see FontRegistry. Message thread. */
    void setGlobalFont (const juce::String& name);

    /** The look draws something in another way from now on. Any thread. */
    void repaintWindows();

    /** Null in a headless instance. */
    juce::LookAndFeel* getGlobalLookAndFeel() const noexcept                      { return lookAndFeel.get(); }

    //==============================================================================
    /** First thing in the destructor of every instance: ends both worker threads and drops their work. From then on all
        work on the module tree runs at once, on the thread that destroys the instance. */
    void beginDestruction();
    bool isBeingDestroyed() const noexcept               { return beingDestroyed.load(); }

    /** Whether modules fade when they are bypassed; see ScopedSoftBypassDisabler. */
    bool isSoftBypassAllowed() const noexcept            { return softBypassAllowed.load(); }
    void setSoftBypassAllowed (bool isAllowed) noexcept  { softBypassAllowed = isAllowed; }

private:
    friend class ControlledObject;

    void addControlledObject (ControlledObject*);
    void removeControlledObject (ControlledObject*);
    void timerCallback() override;
    void clearPresetNow();

    GlobalSettingManager& settings;
    const ControllerParts parts;
    std::atomic<RootChain*> rootChain { nullptr };
    std::atomic<ModulatorSynthChain*> mainSynthChain { nullptr };
    std::atomic<bool> beingDestroyed { false }, softBypassAllowed { true };
    std::atomic<double> globalPitchFactor { 1.0 };
    juce::Array<WeakReference<ControlledObject>, juce::CriticalSection> controlledObjects;
    std::atomic<juce::uint32> numWakings { 0 };

    // The services are built in this order and may use those above them while they are built.
    std::unique_ptr<PooledUIUpdater> uiUpdater;
    LockHelpers::Mutex audioLock, iteratorLock;
    juce::UndoManager controlUndoManager { 30000, 30 };
    std::unique_ptr<JavascriptThreadPool> javascriptThreadPool;
    std::unique_ptr<HostBlockAdapter> hostBlockAdapter;
    std::unique_ptr<BlockRenderer> blockRenderer;
    std::unique_ptr<HostTransport> hostTransport;
    std::unique_ptr<CodeHandler> codeHandler;
    std::unique_ptr<EventIdTable> eventIdTable;
    std::unique_ptr<LockFreeDispatcher> lockFreeDispatcher;
    std::unique_ptr<ProcessorChangeHandler> processorChangeHandler;
    std::unique_ptr<CustomKeyboardState> keyboardState;
    std::unique_ptr<SampleManager> sampleManager;
    std::unique_ptr<MacroManager> macroManager;
    std::unique_ptr<KillStateHandler> killStateHandler;
    std::unique_ptr<GlobalAsyncModuleHandler> asyncModuleHandler;
    std::unique_ptr<MessageThreadBin> messageThreadBin;
    std::unique_ptr<ExpansionHandler> expansionHandler;
    std::unique_ptr<UserPresetHandler> userPresetHandler;
    std::unique_ptr<DebugLogger> debugLogger;
    std::unique_ptr<AutoSaver> autoSaver;
    juce::ReferenceCountedObjectPtr<VariableObject> globalVariables;
    std::unique_ptr<ControlSelection> controlSelection;
    std::unique_ptr<RLottieManager> animationManager;
    juce::SpinLock scriptLookAndFeelLock;
    juce::ReferenceCountedObjectPtr<juce::ReferenceCountedObject> scriptLookAndFeel;
    std::unique_ptr<juce::LookAndFeel> lookAndFeel;
    std::unique_ptr<UserPrompt> userPrompt;
    juce::ValueTree embeddedDocumentation;
    std::shared_ptr<MarkdownDatabaseHolder> projectDocHolder;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (MainController)
};

} // namespace orva
