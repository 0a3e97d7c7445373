#include "tests/nodes/network/LockWatch.h"
#include "tests/support/RealtimeWatch.h"
#include "tests/support/player/Sanitizers.h"

#include <dlfcn.h>
#include <mutex>
#include <optional>

namespace scriptnode::test
{

namespace
{
    std::atomic<const char*> watchedLock { nullptr };
    std::mutex complaintLock;
    std::string complaint;
    thread_local bool isIgnored = false;
    thread_local std::optional<orva::test::RealtimeWatch> watch;

    [[maybe_unused]] bool isWatched (const void* mutex)
    {
        const auto* begin = watchedLock.load();
        return begin != nullptr && ! isIgnored && mutex >= begin && mutex < begin + sizeof (orva::NetworkLock);
    }

    [[maybe_unused]] void stopWatching()
    {
        watch->stop();

        if (watch->numViolations() > 0)
            if (const std::lock_guard lock (complaintLock); complaint.empty())
                complaint = watch->describeFirst();

        watch.reset();
    }
}

LockWatch::LockWatch (const orva::NetworkLock& lock)
{
    complaint.clear();
    watchedLock = reinterpret_cast<const char*> (&lock);
}

LockWatch::~LockWatch()                                 { watchedLock = nullptr; }
void LockWatch::ignoreThisThread()                      { isIgnored = true; }

std::string LockWatch::getComplaint() const
{
    const std::lock_guard lock (complaintLock);
    return complaint;
}

} // namespace scriptnode::test

#if ! ORVA_UNDER_SANITIZER

// A network lock is tried first, and nearly always free.
extern "C" __attribute__ ((visibility ("default"))) int pthread_mutex_trylock (pthread_mutex_t* mutex) noexcept
{
    static const auto original = reinterpret_cast<int (*) (pthread_mutex_t*)> (dlsym (RTLD_NEXT, "pthread_mutex_trylock"));
    const auto result = original (mutex);

    if (result == 0 && scriptnode::test::isWatched (mutex))
        scriptnode::test::watch.emplace();

    return result;
}

extern "C" __attribute__ ((visibility ("default"))) int pthread_mutex_unlock (pthread_mutex_t* mutex) noexcept
{
    static const auto original = reinterpret_cast<int (*) (pthread_mutex_t*)> (dlsym (RTLD_NEXT, "pthread_mutex_unlock"));
    const auto result = original (mutex);

    if (scriptnode::test::watch.has_value() && scriptnode::test::isWatched (mutex))
        scriptnode::test::stopWatching();

    return result;
}

#endif
