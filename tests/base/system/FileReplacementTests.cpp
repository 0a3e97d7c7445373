#include "base/system/FileReplacement.h"
#include "tests/support/TestHome.h"

#include <csignal>
#include <doctest/doctest.h>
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

TEST_CASE ("a file that can't be written whole stays what it was")
{
    const auto file = testHome().getChildFile ("Replaced.txt");
    REQUIRE (replaceFileWithText (file, "old"));

    for (const auto length : { 6000, 100000 })
    {
        const ScopedFileSizeLimit fullDisk (4096);
        CHECK (! replaceFileWithText (file, juce::String::repeatedString ("x", length)));
        CHECK (file.loadFileAsString() == "old");
    }

    CHECK (replaceFileWithText (file, "new\n"));
    CHECK (file.loadFileAsString() == "new\r\n");
    CHECK (! replaceFileWithText (file.getChildFile ("below a file"), "new"));
}

} // namespace orva::test
