#pragma once

#include "base/notices/SuspendableTimer.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/LockfreeQueue.h"
#include "base/threads/WeakReference.h"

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
        virtual ~Listener() = default;

        virtual void handlePooledMessage (Broadcaster*) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    //==============================================================================
    class Broadcaster
    {
    public:
        Broadcaster() = default;
        virtual ~Broadcaster() = default;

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
        WeakReference<PooledUIUpdater> updater;

        ORVA_WEAK_REFERENCEABLE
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
        WeakReference<PooledUIUpdater> updater;

        ORVA_WEAK_REFERENCEABLE
        JUCE_DECLARE_NON_COPYABLE (SimpleTimer)
    };

private:
    void callSimpleTimers();
    void callBroadcasters();

    juce::CriticalSection timerLock;
    juce::Array<WeakReference<SimpleTimer>> simpleTimers;
    LockfreeQueue<WeakReference<Broadcaster>> waiting { maxWaitingBroadcasters };

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
