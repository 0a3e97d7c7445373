#pragma once

#include <chrono>
#include <thread>

namespace orva
{

/** Takes a mutex if it is free within that time. The timed ones of the standard library wait by a clock that somebody may set, or in a way that
    the thread sanitizer doesn't know. Sleeps in between: the holder may need this core. */
template <typename Mutex>
bool tryToLock (Mutex& mutex, double seconds) noexcept
{
    using namespace std::chrono;

    if (mutex.try_lock())
        return true;        // mostly, without a look at the clock

    for (const auto start = steady_clock::now(); ! mutex.try_lock(); std::this_thread::sleep_for (microseconds (20)))
        if (duration<double> (steady_clock::now() - start).count() >= seconds)
            return false;

    return true;
}

} // namespace orva
