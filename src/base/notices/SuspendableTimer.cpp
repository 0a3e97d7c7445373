#include "base/notices/SuspendableTimer.h"

namespace orva
{

void SuspendableTimer::startTimer (int milliseconds)
{
    lastPeriod = milliseconds;

    if (! suspended)
        timer.startTimer (milliseconds);
}

void SuspendableTimer::stopTimer()
{
    lastPeriod = notStarted;

    if (! suspended)
        timer.stopTimer();
}

void SuspendableTimer::suspendTimer (bool shouldBeSuspended)
{
    if (suspended == shouldBeSuspended)
        return;

    suspended = shouldBeSuspended;

    if (suspended)
        timer.stopTimer();
    else if (lastPeriod != notStarted)
        timer.startTimer (lastPeriod);
}

} // namespace orva
