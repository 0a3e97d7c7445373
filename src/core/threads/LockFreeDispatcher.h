#pragma once

#include "base/notices/GroupedTimer.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/MultiProducerQueue.h"
#include "core/threads/Dispatchable.h"
#include "core/threads/SafeFunctionCall.h"

namespace orva
{

class MainController;

/** Brings work from any thread to the message thread without a lock. */
class LockFreeDispatcher : private GroupedTimer
{
public:
    using AbortSignal = orva::AbortSignal;

    class PresetLoadListener
    {
    public:
        virtual ~PresetLoadListener() = default;
        virtual void newPresetLoaded() = 0;

    private:
        JUCE_DECLARE_WEAK_REFERENCEABLE (PresetLoadListener)
    };

    explicit LockFreeDispatcher (MainController&);
    ~LockFreeDispatcher() override;

    /** Any thread. On the message thread the function runs at once (ahead of jobs that still wait), from others within
        30 ms, while the target exists. While the audio side is silenced, all jobs wait until it plays again. A job that
        runs at once and does not answer OK is queued to run again. True when it has run and answered OK.
        Allocates nothing when the function captures at most two pointers. */
    bool callOnMessageThread (Dispatchable* target, Dispatchable::Function);

    void clearQueueWithoutCalling();

    //==============================================================================
    /** Message thread. */
    void addPresetLoadListener (PresetLoadListener* l)       { presetLoadListeners.add (l); }
    void removePresetLoadListener (PresetLoadListener* l)    { presetLoadListeners.remove (l); }
    void sendPresetLoadMessage();

private:
    struct Job
    {
        juce::WeakReference<Dispatchable> target;
        Dispatchable::Function function;

        Dispatchable::Status run();
    };

    void timerCallback() override;
    bool isSuspended() const noexcept;

    MainController& mainController;
    WeakListenerList<PresetLoadListener> presetLoadListeners;
    MultiProducerQueue<Job> jobs;

    JUCE_DECLARE_NON_COPYABLE (LockFreeDispatcher)
};

} // namespace orva
