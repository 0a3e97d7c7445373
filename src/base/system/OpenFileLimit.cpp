#include "base/system/OpenFileLimit.h"

#include <algorithm>
#include <sys/resource.h>

namespace orva
{

void raiseOpenFileLimit() noexcept
{
    constexpr rlim_t wanted = 200000;
    rlimit present {};

    if (getrlimit (RLIMIT_NOFILE, &present) != 0)
        return;

    // Only privileged processes may go beyond the hard limit.
    const rlimit best { std::max (present.rlim_cur, wanted), std::max (present.rlim_max, wanted) };
    const rlimit allowed { std::max (present.rlim_cur, std::min (wanted, present.rlim_max)), present.rlim_max };

    if (setrlimit (RLIMIT_NOFILE, &best) != 0)
        setrlimit (RLIMIT_NOFILE, &allowed);
}

} // namespace orva
