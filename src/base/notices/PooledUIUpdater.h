#pragma once

#include "base/notices/SuspendableTimer.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/LockfreeQueue.h"

namespace orva
{

/** Carries changes from any thread to the interface: one timer for an instance, one call per broadcaster and tick.

    Listeners and simple timers are called on the message thread. Delete a broadcaster, a listener or a simple timer
    there too, or with the message lock held.
*/
class PooledUIUpdater : public SuspendableTimer
{
public:
    static constexpr int tickMilliseconds = 30;
    static constexpr int maxWaitingBroadcasters = 9198;

    PooledUIUpdater();
    ~PooledUIUpdater() override;

    void timerCallback() override;

    class Broadcaster;

    //==============================================================================
    class Listener
    {
    public:
        Listener() { masterReference.getSharedPointer (this); }
        virtual ~Listener() { masterReference.clear(); }

        virtual void handlePooledMessage (Broadcaster*) = 0;

    private:
        JUCE_DECLARE_WEAK_REFERENCEABLE (Listener)
    };

    //==============================================================================
    class Broadcaster
    {
    public:
        Broadcaster() { masterReference.getSharedPointer (this); }
        virtual ~Broadcaster() { masterReference.clear(); }

        /** Call it before the first message; without an updater, messages go nowhere. */
        void enablePooledUpdate (PooledUIUpdater*);

        /** Calls the pooled listeners at the next tick, once however often it was sent until then. Safe on the audio
            thread: takes no lock and allocates nothing. */
        void sendPooledChangeMessage();

        void addPooledListener (Listener* listener)     { pooledListeners.add (listener); }
        void removePooledListener (Listener* listener)  { pooledListeners.remove (listener); }

    private:
        friend class PooledUIUpdater;
        void callPooledListeners();

        std::atomic<bool> pending { false };
        WeakListenerList<Listener> pooledListeners;
        juce::WeakReference<PooledUIUpdater> updater;

        JUCE_DECLARE_WEAK_REFERENCEABLE (Broadcaster)
        JUCE_DECLARE_NON_COPYABLE (Broadcaster)
    };

    //==============================================================================
    /** Is called at every tick from its construction on, and needs no timer of its own. */
    class SimpleTimer
    {
    public:
        explicit SimpleTimer (PooledUIUpdater*);
        virtual ~SimpleTimer();

        void start();
        void stop();
        bool isRunning() const noexcept { return running; }

        virtual void timerCallback() = 0;

    private:
        bool running = false;
        juce::WeakReference<PooledUIUpdater> updater;

        JUCE_DECLARE_WEAK_REFERENCEABLE (SimpleTimer)
        JUCE_DECLARE_NON_COPYABLE (SimpleTimer)
    };

private:
    void callSimpleTimers();
    void callBroadcasters();

    juce::CriticalSection timerLock;
    juce::Array<juce::WeakReference<SimpleTimer>> simpleTimers;
    LockfreeQueue<juce::WeakReference<Broadcaster>> waiting { maxWaitingBroadcasters };

    JUCE_DECLARE_WEAK_REFERENCEABLE (PooledUIUpdater)
};

} // namespace orva
