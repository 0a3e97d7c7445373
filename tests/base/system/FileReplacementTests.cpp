#include "base/system/FileReplacement.h"
#include "tests/support/FullDisk.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

namespace orva::test
{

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
