#include "base/system/Trash.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>
#include <sys/stat.h>
#include <unistd.h>

namespace orva::test
{

/** The files that desktops would give back: the path from each note, and the text of its file. */
static juce::StringArray listTrash (const juce::File& trash)
{
    juce::StringArray found;

    for (const auto& note : trash.getChildFile ("info").findChildFiles (juce::File::findFiles, false, "*.trashinfo"))
    {
        const auto lines = juce::StringArray::fromLines (note.loadFileAsString());
        CHECK (lines[0] == "[Trash Info]");
        CHECK (juce::Time::fromISO8601 (lines[2].fromFirstOccurrenceOf ("DeletionDate=", false, false)).toMilliseconds() > 0);

        const auto file = trash.getChildFile ("files").getChildFile (note.getFileNameWithoutExtension());
        found.add (lines[1] + " " + (file.isDirectory() ? file.getChildFile ("inside") : file).loadFileAsString());
    }

    found.sort (false);
    return found;
}

TEST_CASE ("trash: desktops can restore what was thrown away, also two things of one name")
{
    const auto folder = testHome().getChildFile (juce::CharPointer_UTF8 ("50% M\xc3\xbcll")), file = folder.getChildFile ("a b"), other = folder.getChildFile ("Other");
    REQUIRE (folder.createDirectory().wasOk());
    REQUIRE (other.createDirectory().wasOk());

    for (auto* text : { "1", "2" })
    {
        REQUIRE (file.replaceWithText (text));
        CHECK (moveToTrash (file));
        CHECK (! file.exists());
    }

    const auto longName = folder.getChildFile (juce::String::repeatedString ("x", 255));
    REQUIRE (longName.appendText ("3"));
    CHECK (moveToTrash (longName));
    REQUIRE (other.getChildFile ("inside").replaceWithText ("4"));
    CHECK (moveToTrash (other));

    const auto path = "Path=" + testHome().getFullPathName() + "/50%25%20M%C3%BCll/", trash = testHome().getFullPathName() + "/.local/share/Trash";
    CHECK (listTrash (trash) == juce::StringArray (path + "Other 4", path + "a%20b 1", path + "a%20b 2", path + longName.getFileName() + " 3"));

    // Of a link to a folder, only the link goes.
    const auto kept = testHome().getChildFile ("kept/inside"), link = folder.getChildFile ("link");
    REQUIRE (kept.create().wasOk());
    REQUIRE (kept.getParentDirectory().createSymbolicLink (link, false));
    CHECK (moveToTrash (link));
    CHECK (! link.isSymbolicLink());
    CHECK (kept.existsAsFile());
    REQUIRE (juce::File (trash).getChildFile ("info/link.trashinfo").deleteFile());

    CHECK (! moveToTrash (file));       // nothing is there
    CHECK (listTrash (trash).size() == 4);

    // Some empty it by hand.
    REQUIRE (juce::File (trash).getChildFile ("files").deleteRecursively());
    REQUIRE (file.replaceWithText ("5"));
    CHECK (moveToTrash (file));
}

TEST_CASE ("trash: each disk has its own, and a file without one stays")
{
    const auto home = testHome().getChildFile (".local/share/Trash"), file = testHome().getChildFile ("file");
    REQUIRE (home.create().wasOk());
    REQUIRE (file.replaceWithText ("1"));
    CHECK (! moveToTrash (file));
    CHECK (file.loadFileAsString() == "1");

    const juce::File disk ("/dev/shm"), folder = disk.getChildFile (testHome().getFileName()), other = folder.getChildFile ("other");
    struct stat here {}, there {};

    if (stat ("/tmp", &here) != 0 || stat ("/dev/shm", &there) != 0 || here.st_dev == there.st_dev || ! other.create().wasOk())
        return;

    const auto trash = disk.getChildFile (".Trash-" + juce::String (getuid())), thrownAway = trash.getChildFile ("files/other");
    const auto wasThere = trash.exists();
    CHECK (moveToTrash (other));
    CHECK (listTrash (trash).contains ("Path=" + folder.getFileName() + "/other "));

    for (const auto& left : { folder, wasThere ? juce::File() : trash })
        left.deleteRecursively();
}

} // namespace orva::test
