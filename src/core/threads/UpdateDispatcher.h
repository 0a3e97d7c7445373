#pragma once

#include "base/notices/GroupedTimer.h"
#include "base/threads/LockfreeQueue.h"

namespace orva
{

/** Gathers interface updates: however often a listener asks between two ticks (30 ms), it is called once, on the message
    thread. */
class UpdateDispatcher : private GroupedTimer
{
public:
    class Listener
    {
    public:
        explicit Listener (UpdateDispatcher*);
        virtual ~Listener() = default;

        virtual void handleUpdate() = 0;

        /** Any thread, the audio thread too. */
        void enqueueListener();

        /** Drops an update that has been asked for and not been delivered. */
        void cancelPendingUpdate() noexcept    { cancelled.store (true); }

    private:
        friend class UpdateDispatcher;

        std::atomic<bool> cancelled { false }, pending { false };
        juce::WeakReference<UpdateDispatcher> dispatcher;

        JUCE_DECLARE_WEAK_REFERENCEABLE (Listener)
    };

    /** It runs from the start. */
    UpdateDispatcher();
    ~UpdateDispatcher() override;

    void start()    { startTimer (30); }

    /** Requests wait until it runs again. */
    void stop()     { stopTimer(); }

private:
    void timerCallback() override;

    LockfreeQueue<juce::WeakReference<Listener>> pendingListeners { 4096 };

    JUCE_DECLARE_WEAK_REFERENCEABLE (UpdateDispatcher)
    JUCE_DECLARE_NON_COPYABLE (UpdateDispatcher)
};

} // namespace orva
