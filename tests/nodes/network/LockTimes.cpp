#include "tests/nodes/network/LockTimes.h"
#include "tests/support/player/Sanitizers.h"

#include <dlfcn.h>

namespace scriptnode::test
{

namespace
{
    std::atomic<const char*> watchedLock { nullptr };
    std::atomic<long> longestNanoseconds { 0 };
    std::atomic<int> numTooLong { 0 };
    thread_local bool isIgnored = false;
    thread_local long lockedAt = 0;

    [[maybe_unused]] bool isWatched (const void* mutex)
    {
        const auto* begin = watchedLock.load();
        return begin != nullptr && ! isIgnored && mutex >= begin && mutex < begin + sizeof (orva::NetworkLock);
    }

    [[maybe_unused]] long getProcessorTime()
    {
        timespec time {};
        clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
        return time.tv_sec * 1'000'000'000 + time.tv_nsec;
    }

    [[maybe_unused]] void noteUnlock()
    {
        constexpr long limit = 100'000;
        const auto duration = getProcessorTime() - std::exchange (lockedAt, 0);
        numTooLong += duration > limit;

        for (auto longest = longestNanoseconds.load(); duration > longest && ! longestNanoseconds.compare_exchange_weak (longest, duration);) {}
    }
}

LockTimes::LockTimes (const orva::NetworkLock& lock)
{
    longestNanoseconds = 0;
    numTooLong = 0;
    watchedLock = reinterpret_cast<const char*> (&lock);
}

LockTimes::~LockTimes()                                 { watchedLock = nullptr; }
double LockTimes::getLongestMilliseconds() const        { return static_cast<double> (longestNanoseconds.load()) * 1.0e-6; }
int LockTimes::getNumTooLong() const                    { return numTooLong; }
void LockTimes::ignoreThisThread()                      { isIgnored = true; }

} // namespace scriptnode::test

#if ! ORVA_UNDER_SANITIZER

// A network lock is tried first, and nearly always free.
extern "C" __attribute__ ((visibility ("default"))) int pthread_mutex_trylock (pthread_mutex_t* mutex) noexcept
{
    static const auto original = reinterpret_cast<int (*) (pthread_mutex_t*)> (dlsym (RTLD_NEXT, "pthread_mutex_trylock"));
    const auto result = original (mutex);

    if (result == 0 && scriptnode::test::isWatched (mutex))
        scriptnode::test::lockedAt = scriptnode::test::getProcessorTime();

    return result;
}

extern "C" __attribute__ ((visibility ("default"))) int pthread_mutex_unlock (pthread_mutex_t* mutex) noexcept
{
    static const auto original = reinterpret_cast<int (*) (pthread_mutex_t*)> (dlsym (RTLD_NEXT, "pthread_mutex_unlock"));

    if (scriptnode::test::lockedAt != 0 && scriptnode::test::isWatched (mutex))
        scriptnode::test::noteUnlock();

    return original (mutex);
}

#endif
