#include "base/system/OpenFileLimit.h"

#include <doctest/doctest.h>
#include <sys/resource.h>

TEST_CASE ("the limit of open files is raised and never lowered")
{
    rlimit before {}, after {};
    getrlimit (RLIMIT_NOFILE, &before);

    const auto low = rlimit { 1024, before.rlim_max };
    REQUIRE (setrlimit (RLIMIT_NOFILE, &low) == 0);

    orva::raiseOpenFileLimit();
    getrlimit (RLIMIT_NOFILE, &after);
    CHECK (after.rlim_cur >= std::min<rlim_t> (200000, before.rlim_max));
    CHECK (after.rlim_max >= before.rlim_max);
    setrlimit (RLIMIT_NOFILE, &before);
}
