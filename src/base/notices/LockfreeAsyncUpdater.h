#pragma once

#include "base/notices/GroupedTimer.h"

namespace orva
{

/** Like juce::AsyncUpdater, but triggering only sets a flag, so the audio thread may do it. A timer looks at the flag
    every 30 ms, whether an editor is open or not.

    Delete it on the message thread or with the message lock held.
*/
class LockfreeAsyncUpdater
{
public:
    LockfreeAsyncUpdater() : timer (*this) { timer.startTimer (pollMilliseconds); }
    virtual ~LockfreeAsyncUpdater() { timer.stopTimer(); }

    void triggerAsyncUpdate() noexcept  { pending.store (true, std::memory_order_release); }
    void cancelPendingUpdate() noexcept { pending.store (false, std::memory_order_release); }

    /** Called on the message thread, once for all triggers since the last time. */
    virtual void handleAsyncUpdate() = 0;

private:
    static constexpr int pollMilliseconds = 30;

    struct TimerPimpl : GroupedTimer
    {
        explicit TimerPimpl (LockfreeAsyncUpdater& o) : owner (o) {}

        void timerCallback() override
        {
            if (owner.pending.exchange (false))
                owner.handleAsyncUpdate();
        }

        LockfreeAsyncUpdater& owner;
    };

    std::atomic<bool> pending { false };
    TimerPimpl timer;

    JUCE_DECLARE_NON_COPYABLE (LockfreeAsyncUpdater)
};

} // namespace orva
