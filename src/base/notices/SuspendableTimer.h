#pragma once

#include "base/notices/GroupedTimer.h"

namespace orva
{

/** A timer that can be put to sleep as a whole and remembers its period meanwhile.

    The callback runs on the message thread. Stop the timer, or hold the message lock, before a derived class dies on
    another thread.
*/
class SuspendableTimer
{
public:
    /** Implemented by modules that suspend their own timers while no editor is open. */
    class Manager
    {
    public:
        virtual ~Manager() = default;
        virtual void suspendStateChanged (bool shouldBeSuspended) = 0;
    };

    SuspendableTimer() : timer (*this) {}
    virtual ~SuspendableTimer() { timer.stopTimer(); }

    /** While suspended, both calls only note what resuming will do. */
    void startTimer (int milliseconds);
    void stopTimer();

    void suspendTimer (bool shouldBeSuspended);
    bool isSuspended() const noexcept { return suspended; }

    virtual void timerCallback() = 0;

private:
    struct Internal : GroupedTimer
    {
        explicit Internal (SuspendableTimer& o) : owner (o) {}
        void timerCallback() override { owner.timerCallback(); }

        SuspendableTimer& owner;
    };

    static constexpr int notStarted = -1;

    Internal timer;
    bool suspended = false;
    int lastPeriod = notStarted;

    JUCE_DECLARE_NON_COPYABLE (SuspendableTimer)
};

} // namespace orva
