#pragma once

#include <ctime>

namespace orva
{

/** Seconds that the calling thread has run, without those in which the machine was busy with others. */
inline double getThreadSeconds() noexcept
{
    timespec time {};
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double> (time.tv_sec) + 1.0e-9 * static_cast<double> (time.tv_nsec);
}

} // namespace orva
