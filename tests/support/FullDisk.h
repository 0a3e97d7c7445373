#pragma once

#include <csignal>
#include <sys/resource.h>

namespace orva::test
{

/** Files can't grow beyond the size, as on a disk that gets full. */
struct ScopedFileSizeLimit
{
    explicit ScopedFileSizeLimit (rlim_t numBytes)
    {
        getrlimit (RLIMIT_FSIZE, &previous);
        const rlimit limit { numBytes, previous.rlim_max };
        setrlimit (RLIMIT_FSIZE, &limit);
    }

    ~ScopedFileSizeLimit()
    {
        setrlimit (RLIMIT_FSIZE, &previous);
        std::signal (SIGXFSZ, previousHandler);
    }

    rlimit previous {};
    void (*previousHandler) (int) = std::signal (SIGXFSZ, SIG_IGN);
};

} // namespace orva::test
