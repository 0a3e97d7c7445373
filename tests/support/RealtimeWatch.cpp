#include "tests/support/RealtimeWatch.h"
#include "tests/support/player/Sanitizers.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <execinfo.h>
#include <pthread.h>
#include <utility>

namespace orva::test
{

namespace
{
thread_local RealtimeWatch* currentWatch = nullptr;

/** The first backtrace loads a library, which allocates. */
[[maybe_unused]] const int preparedBacktrace = [] { void* frame[1]; return backtrace (frame, 1); }();

/** The source lines of return addresses, one a line. */
std::string sourceLines (void* const* addresses, int number)
{
    std::string command, lines;
    const char* lastModule = "";

    for (int i = 0; i < number; ++i)
    {
        Dl_info info {};

        if (dladdr (addresses[i], &info) == 0 || info.dli_fname == nullptr)
            continue;

        if (std::strcmp (std::exchange (lastModule, info.dli_fname), info.dli_fname) != 0)
            command += std::string ("\naddr2line -Cfpe '") + info.dli_fname + "'";

        char offset[32];
        std::snprintf (offset, sizeof (offset), " 0x%tx", static_cast<char*> (addresses[i]) - static_cast<char*> (info.dli_fbase) - 1);
        command += offset;
    }

    if (auto* output = popen (command.c_str(), "r"))
    {
        for (int c; (c = std::fgetc (output)) != EOF;)
            lines += static_cast<char> (c);

        pclose (output);
    }

    return lines;
}
}

RealtimeWatch::RealtimeWatch() noexcept : outer (currentWatch)
{
    currentWatch = this;
}

RealtimeWatch::~RealtimeWatch() noexcept
{
    stop();
}

void RealtimeWatch::stop() noexcept
{
    if (std::exchange (running, false))
        currentWatch = outer;
}

void RealtimeWatch::report (const char* what) noexcept
{
    auto* watch = std::exchange (currentWatch, nullptr);    // whatever reporting does is not reported

    if (watch == nullptr)
        return;

    if (watch->count++ == 0)
    {
        watch->firstKind = what;
        watch->numFrames = backtrace (watch->frames, maxFrames);
    }

    currentWatch = watch;
}

std::string RealtimeWatch::describeFirst() const
{
    constexpr int ours = 2;     // report() and the hook
    return std::string (firstKind) + " in\n" + sourceLines (frames + ours, std::max (0, numFrames - ours));
}

} // namespace orva::test

using orva::test::RealtimeWatch;

#define ORVA_HOOK extern "C" __attribute__ ((visibility ("default")))

ORVA_HOOK [[noreturn]] void __cxa_throw (void* exception, void* type, void (*destructor) (void*))
{
    RealtimeWatch::report ("throws");
    static const auto original = reinterpret_cast<void (*) (void*, void*, void (*) (void*))> (dlsym (RTLD_NEXT, "__cxa_throw"));
    original (exception, type, destructor);
    std::abort();
}

#if ORVA_UNDER_SANITIZER

extern "C" int __sanitizer_install_malloc_and_free_hooks (void (*) (const volatile void*, size_t), void (*) (const volatile void*));

[[maybe_unused]] static const int installedHooks = __sanitizer_install_malloc_and_free_hooks (
    [] (const volatile void*, size_t) { RealtimeWatch::report ("allocates"); },
    [] (const volatile void* block) { if (block != nullptr) RealtimeWatch::report ("frees memory"); });

#else

extern "C"
{
void* __libc_malloc (size_t);
void* __libc_calloc (size_t, size_t);
void* __libc_realloc (void*, size_t);
void* __libc_memalign (size_t, size_t);
void __libc_free (void*);
}

ORVA_HOOK void* malloc (size_t size) noexcept                                  { RealtimeWatch::report ("allocates"); return __libc_malloc (size); }
ORVA_HOOK void* calloc (size_t number, size_t size) noexcept                   { RealtimeWatch::report ("allocates"); return __libc_calloc (number, size); }
ORVA_HOOK void* realloc (void* block, size_t size) noexcept                    { RealtimeWatch::report ("allocates"); return __libc_realloc (block, size); }
ORVA_HOOK void* memalign (size_t alignment, size_t size) noexcept              { RealtimeWatch::report ("allocates"); return __libc_memalign (alignment, size); }
ORVA_HOOK void* aligned_alloc (size_t alignment, size_t size) noexcept         { RealtimeWatch::report ("allocates"); return __libc_memalign (alignment, size); }

ORVA_HOOK int posix_memalign (void** result, size_t alignment, size_t size) noexcept
{
    RealtimeWatch::report ("allocates");
    *result = __libc_memalign (alignment, size);
    return *result != nullptr ? 0 : 12 /* ENOMEM */;
}

ORVA_HOOK void free (void* block) noexcept
{
    if (block != nullptr)
        RealtimeWatch::report ("frees memory");

    __libc_free (block);
}

#define ORVA_LOCK_HOOK(function, type)                                                                          \
    ORVA_HOOK int function (type* lock) noexcept                                                                \
    {                                                                                                           \
        RealtimeWatch::report ("takes a blocking lock");                                                        \
        static const auto original = reinterpret_cast<int (*) (type*)> (dlsym (RTLD_NEXT, #function));          \
        return original (lock);                                                                                 \
    }

ORVA_LOCK_HOOK (pthread_mutex_lock, pthread_mutex_t)
ORVA_LOCK_HOOK (pthread_rwlock_rdlock, pthread_rwlock_t)
ORVA_LOCK_HOOK (pthread_rwlock_wrlock, pthread_rwlock_t)

#endif
