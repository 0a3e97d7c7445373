#pragma once

#include <atomic>
#include <concurrentqueue/concurrentqueue.h>   // its companion below needs it
#include <concurrentqueue/lightweightsemaphore.h>

namespace orva
{

/** Wakes one sleeping thread. Unlike a condition variable, waking takes no lock, so the audio thread may do it. */
class WakeUp
{
public:
    /** Any thread. A wake-up that comes while the thread is busy ends its next wait at once. */
    void wake() noexcept
    {
        if (! pending.exchange (true))
            semaphore.signal();
    }

    /** The sleeping thread: false when the time ran out. Less than 0 is for ever. */
    bool wait (int milliseconds = -1)
    {
        if (! semaphore.wait (milliseconds * std::int64_t (1000)))
            return false;

        pending.exchange (false);       // and so sees what the last one who called has done before
        return true;
    }

private:
    moodycamel::LightweightSemaphore semaphore { 0, 0 };     // whose waiting begins without spinning
    std::atomic<bool> pending { false };
};

} // namespace orva
