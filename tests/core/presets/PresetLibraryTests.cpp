#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/PresetLibrary.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{
    struct LibraryViewer : PresetLibrary::Viewer
    {
        void presetLibraryChanged() override    { ++numChanges; }
        int numChanges = 0;
    };

    juce::File savePresetFile (const juce::File& file, const juce::String& attributes)
    {
        REQUIRE (file.getParentDirectory().createDirectory().wasOk());
        REQUIRE (file.replaceWithText ("<Preset " + attributes + "><Content/></Preset>"));
        return file;
    }
}

TEST_CASE ("Preset library: one sorted list follows the files, also where links lead in circles")
{
    const auto root = test::testHome().getChildFile ("Presets");
    savePresetFile (root.getChildFile ("Keys/Warm/pad.preset"), "Tags=\"Soft;R&amp;B;W&#xE4;rme;\"");
    const auto bass = savePresetFile (root.getChildFile ("Keys/Warm/Bass.preset"), "RequiredExpansions=\"A;B;\"");
    savePresetFile (root.getChildFile ("Keys/Warm/.hidden.preset"), "");
    savePresetFile (root.getChildFile ("Keys/Warm/PAD.txt"), "");
    REQUIRE (root.createSymbolicLink (root.getChildFile ("Keys/Up"), false));

    PresetLibrary library;
    LibraryViewer viewer;
    CHECK (library.getList (root) == nullptr);
    library.watch (viewer, root);

    const auto describe = [&]
    {
        juce::StringArray paths;

        if (const auto list = library.getList (root))
            for (const auto& entry : *list)
                paths.add (entry.path + (entry.isFolder ? "/" : ""));

        return paths.joinIntoString (" ");
    };

    const auto find = [&] (const juce::String& path)
    {
        const auto list = library.getList (root);
        const auto entry = std::find_if (list->begin(), list->end(), [&] (const auto& e) { return e.path == path; });
        return entry != list->end() ? *entry : PresetLibrary::Entry();
    };

    REQUIRE (test::waitUntil ([&] { return describe() == "Keys/ Keys/Up/ Keys/Warm/ Keys/Warm/Bass.preset Keys/Warm/pad.preset"; }));
    REQUIRE (test::waitUntil ([&] { return find ("Keys/Warm/pad.preset").tags.size() == 3; }));
    CHECK (find ("Keys/Warm/pad.preset").tags == juce::StringArray ("Soft", "R&B", juce::CharPointer_UTF8 ("W\xc3\xa4rme")));
    CHECK (find ("Keys/Warm/Bass.preset").requiredExpansions.joinIntoString ("|") == "A|B");

    // A refresh shows what has changed. Where nothing has, no viewer is told.
    test::pumpMessages (200);
    const auto before = viewer.numChanges;
    library.refresh();
    test::pumpMessages (50);
    CHECK (viewer.numChanges == before);

    PresetBrowserFileHelpers::writeTags (bass, { "Deep" });
    REQUIRE (bass.copyFileTo (bass.getSiblingFile ("Another.preset")));
    library.refresh();
    CHECK (test::waitUntil ([&] { return find ("Keys/Warm/Bass.preset").tags.contains ("Deep") && find ("Keys/Warm/Another.preset").tags.contains ("Deep"); }));
    CHECK (test::waitUntil ([&] { return viewer.numChanges > before; }));
    library.stopWatching (viewer);
}

TEST_CASE ("Preset library: what a folder holds comes right behind it, and who asks without watching gets the newest")
{
    const auto root = test::testHome().getChildFile ("Presets");

    for (auto* path : { "Keys 2/a.preset", "Keys/z.preset", "keys/b.preset", "Bass.preset" })
        savePresetFile (root.getChildFile (path), "");

    PresetLibrary library;
    const auto describe = [&]
    {
        juce::StringArray paths;

        if (const auto list = library.findList (root))
            for (const auto& entry : *list)
                if (! entry.isFolder)
                    paths.add (entry.path.upToFirstOccurrenceOf (".", false, false));

        return paths.joinIntoString ("|");
    };

    bool wasCalled = false;
    library.callWhenRead (root, [&] { wasCalled = true; });
    CHECK (test::waitUntil ([&] { return describe() == "Bass|keys/b|Keys/z|Keys 2/a"; }));
    CHECK (test::waitUntil ([&] { return wasCalled; }));

    savePresetFile (root.getChildFile ("Another.preset"), "");
    library.refresh();
    CHECK (describe() == "Another|Bass|keys/b|Keys/z|Keys 2/a");
}
