#include "base/system/FileReplacement.h"
#include "tests/support/FullDisk.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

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

TEST_CASE ("a replaced file stays where links lead, keeps who may write to it, and may have the longest name")
{
    const auto folder = testHome().getChildFile ("Links"), elsewhere = testHome().getChildFile ("Elsewhere"), link = folder.getChildFile ("link"), second = folder.getChildFile ("second");
    const auto file = elsewhere.getChildFile (juce::String::repeatedString ("x", 255));
    REQUIRE (folder.createDirectory().wasOk());
    REQUIRE (elsewhere.createDirectory().wasOk());
    REQUIRE (juce::File::createSymbolicLink (link, "../Elsewhere/" + file.getFileName(), false));
    REQUIRE (juce::File::createSymbolicLink (second, "link", false));

    CHECK (replaceFileWithText (second, "first"));      // the link came before the file
    REQUIRE (chmod (file.getFullPathName().toRawUTF8(), 0664) == 0);
    CHECK (changeSharedFile (second, [] (const juce::String& text) { return text + " & last"; }));
    CHECK (file.loadFileAsString() == "first & last");
    CHECK (link.isSymbolicLink());
    CHECK (second.isSymbolicLink());
    struct stat status {};
    REQUIRE (stat (file.getFullPathName().toRawUTF8(), &status) == 0);
    CHECK ((status.st_mode & 0777) == 0664);
    CHECK (elsewhere.getNumberOfChildFiles (juce::File::findFiles) == 1);

    // A file that is too large to be read isn't taken for an empty one.
    REQUIRE (truncate (file.getFullPathName().toRawUTF8(), 1LL << 32) == 0);
    CHECK (! changeSharedFile (link, [] (const juce::String&) { return "new"; }));
    CHECK (file.getSize() == 1LL << 32);
}

TEST_CASE ("two processes change a file at once, and nothing is lost")
{
    constexpr int numProcesses = 4, numChanges = 50;
    const auto file = testHome().getChildFile ("Shared.txt");
    std::vector<pid_t> others;

    for (int i = 0; i < numProcesses; ++i)
    {
        others.push_back (fork());

        if (others.back() == 0)
        {
            for (int n = 0; n < numChanges; ++n)
                changeSharedFile (file, [] (const juce::String& text) { return text + "x"; });

            _exit (0);
        }
    }

    for (auto other : others)
        waitpid (other, nullptr, 0);

    CHECK (file.getSize() == numProcesses * numChanges);
    CHECK_FALSE (changeSharedFile (file, [] (const juce::String&) -> std::optional<juce::String> { return {}; }));
    CHECK (file.getSize() == numProcesses * numChanges);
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

    // A link isn't the file that it leads to, though both are the same to read.
    const auto linkToSecond = folder.getChildFile ("link to second"), hardLink = folder.getChildFile ("hard link");
    REQUIRE (juce::File::createSymbolicLink (linkToSecond, "second", false));
    REQUIRE (::link (second.getFullPathName().toRawUTF8(), hardLink.getFullPathName().toRawUTF8()) == 0);
    CHECK (! renameFile (linkToSecond, second));
    CHECK (! renameFile (hardLink, second));
    CHECK (second.loadFileAsString() == "2");

    CHECK (renameFile (first, moved));
    CHECK (moved.loadFileAsString() == "1");
    CHECK (! first.exists());
    CHECK (renameFile (folder, testHome().getChildFile ("Folder")));
    CHECK (testHome().getChildFile ("Folder/moved").existsAsFile());
}

} // namespace orva::test
