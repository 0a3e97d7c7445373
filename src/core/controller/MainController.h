#pragma once

#include <memory>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_data_structures/juce_data_structures.h>
#include <juce_events/juce_events.h>
#include "core/controller/ControllerParts.h"
#include "core/controller/OverlayMessageBroadcaster.h"
#include "core/threads/GlobalAsyncModuleHandler.h"
#include "core/threads/KillStateHandler.h"

namespace juce { class AudioProcessor; }

namespace orva
{

class CodeHandler;
class ControlledObject;
class CustomKeyboardState;
class EventIdTable;
class GlobalSettingManager;
class JavascriptThreadPool;
class LockFreeDispatcher;
class ModulatorSynthChain;
class OrvaEvent;
class PooledUIUpdater;
class ProcessorChangeHandler;
class RootChain;
class SampleManager;
class SampleThreadPool;
class TempoListener;

/** The hub of one instrument instance: it owns the services that all modules and the interface share.

    Everything reaches it through ControlledObject. Each service is described in its own header. */
class MainController : public OverlayMessageBroadcaster,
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

    /** Starts both worker threads. The settings must outlive the controller. Hold a juce::MessageManagerLock while an
        instance is created, restored and destroyed. */
    explicit MainController (GlobalSettingManager&, ControllerParts = {});
    ~MainController() override;

    //==============================================================================
    virtual ModulatorSynthChain* getMainSynthChain() = 0;
    virtual const ModulatorSynthChain* getMainSynthChain() const = 0;

    /** The root of the module tree as the services see it: null until the instance has built it, and again from the
        moment it is torn down. The owner of the root chain sets it. */
    RootChain* getRootChain() const noexcept;
    void setRootChain (RootChain*) noexcept;

    /** The plug-in's processor; null in a headless instance. */
    virtual juce::AudioProcessor* getAudioProcessor()    { return nullptr; }

    //==============================================================================
    PooledUIUpdater& getUIUpdater() noexcept;
    JavascriptThreadPool& getJavascriptThreadPool() noexcept;
    CodeHandler& getCodeHandler() noexcept;
    EventIdTable& getEventIdTable() noexcept;
    LockFreeDispatcher& getLockFreeDispatcher() noexcept;
    ProcessorChangeHandler& getProcessorChangeHandler() noexcept;
    CustomKeyboardState& getKeyboardState() noexcept;
    SampleManager& getSampleManager() noexcept;
    SampleThreadPool& getSampleThreadPool() noexcept;
    KillStateHandler& getKillStateHandler() noexcept;
    const KillStateHandler& getKillStateHandler() const noexcept;
    GlobalAsyncModuleHandler& getGlobalAsyncModuleHandler() noexcept;
    GlobalSettingManager& getGlobalSettingManager() noexcept;

    /** For changes of controls. Changes within half a second form one step. */
    juce::UndoManager& getControlUndoManager() noexcept;

    //==============================================================================
    /** The audio lock. The block step only tries it and is silent when it is taken: hold it for pointer swaps. */
    juce::CriticalSection& getLock() noexcept;

    /** Held while the module tree is walked or changed; taken before the audio lock. */
    juce::CriticalSection& getIteratorLock() noexcept;

    //==============================================================================
    /** The tempo that modules follow: the override when there is one, else the host's. */
    double getTempo() const noexcept;
    double getHostTempo() const noexcept;

    /** Overrides the host's tempo, within 32 and 280; 0 or less follows the host again. */
    void setHostBpm (double newTempo);

    /** A listener hears of changes only: ask getTempo for the present tempo. */
    void addTempoListener (TempoListener*);
    void removeTempoListener (TempoListener*);

    //==============================================================================
    /** Seconds of audio rendered so far. */
    double getUptime() const noexcept;

    /** Rate and largest block size of the module tree; both include oversampling. 0 before the first preparation. */
    double getProcessingSampleRate() const noexcept;
    int getProcessingBlockSize() const noexcept;

    /** Any thread: the next block starts with an all-notes-off. */
    void allNotesOff() noexcept;

    //==============================================================================
    /** Set by the instance's destructor before anything is taken down: all work then runs at once. */
    void beginDestruction() noexcept;
    bool isBeingDestroyed() const noexcept;

    /** Default of the ramps that modules play when they are bypassed; see ScopedSoftBypassDisabler. */
    bool isSoftBypassAllowed() const noexcept;
    void setSoftBypassAllowed (bool) noexcept;

private:
    friend class ControlledObject;

    void addControlledObject (ControlledObject*);
    void removeControlledObject (ControlledObject*);
    void timerCallback() override;

    struct Services;
    std::unique_ptr<Services> services;

    JUCE_DECLARE_WEAK_REFERENCEABLE (MainController)
    JUCE_DECLARE_NON_COPYABLE (MainController)
};

} // namespace orva
