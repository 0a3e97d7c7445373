#pragma once

#include <atomic>
#include <thread>

namespace orva
{

/** Guards the reading or writing of a single value, on any thread.

    Never hold it while memory is allocated or freed, while a long array is copied or while other code runs. */
class ShortLock
{
public:
    void enter() noexcept
    {
        if (taken.exchange (true, std::memory_order_acquire))
            wait();
    }

    void exit() noexcept    { taken.store (false, std::memory_order_release); }

private:
    /** Polls, then yields, and at last sleeps: yielding alone never lets a thread of lower priority finish. */
    void wait() noexcept
    {
        constexpr int numPolls = 21, numYields = 1000;

        for (int i = 0; taken.load (std::memory_order_relaxed) || taken.exchange (true, std::memory_order_acquire); ++i)
        {
            if (i > numPolls + numYields)
                std::this_thread::sleep_for (std::chrono::microseconds (20));
            else if (i > numPolls)
                std::this_thread::yield();
        }
    }

    std::atomic<bool> taken { false };
};

class ScopedShortLock
{
public:
    explicit ScopedShortLock (ShortLock& l) noexcept : lock (l)     { lock.enter(); }
    ~ScopedShortLock() noexcept                                     { lock.exit(); }

private:
    ShortLock& lock;
};

} // namespace orva
