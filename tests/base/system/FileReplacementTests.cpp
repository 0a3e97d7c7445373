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

TEST_CASE ("a new name never costs another file")
{
    const auto folder = testHome().getChildFile ("Renamed");
    const auto first = folder.getChildFile ("first"), second = folder.getChildFile ("second"), link = folder.getChildFile ("link"), moved = folder.getChildFile ("moved");
    REQUIRE (folder.createDirectory().wasOk());
    REQUIRE (first.replaceWithText ("1"));
    REQUIRE (second.replaceWithText ("2"));
    REQUIRE (juce::File::createSymbolicLink (link, "/on/a/disk/that/is/not/here", false));

    CHECK (! renameFile (first, second));
    CHECK (! renameFile (first, link));         // for juce::File nothing exists there
    CHECK (! renameFile (first, folder.getChildFile ("missing/first")));
    CHECK (first.loadFileAsString() == "1");
    CHECK (second.loadFileAsString() == "2");
    CHECK (link.isSymbolicLink());

    CHECK (renameFile (first, moved));
    CHECK (moved.loadFileAsString() == "1");
    CHECK (! first.exists());
    CHECK (renameFile (folder, testHome().getChildFile ("Folder")));
    CHECK (testHome().getChildFile ("Folder/moved").existsAsFile());
}

} // namespace orva::test
