#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/PresetCollection.h"
#include "core/presets/PresetDatabase.h"
#include "core/presets/PresetFolder.h"
#include "tests/support/RandomTest.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace orva;

TEST_CASE ("Whatever links lie among the presets of others, the person's other files stay as they are")
{
    const auto presets = test::testHome().getChildFile ("Presets"), elsewhere = test::testHome().getChildFile ("Elsewhere");
    const std::map<juce::String, juce::String> letters { { "Letter", "Dear all," }, { "Page", "<Letter/>" }, { "Folder/Letter", "Dear all," } };
    const juce::StringArray names { "A.preset", "B.preset", "Folder", "Bank", "db.json" };
    juce::Random random (test::randomTestSeed());

    const auto choose = [&] (const auto& list) { return list[random.nextInt ((int) list.size())]; };
    const auto choosePlace = [&]
    {
        juce::StringArray path;

        for (int i = random.nextInt (3); i >= 0; --i)
            path.add (choose (names));

        return presets.getChildFile (path.joinIntoString ("/"));
    };

    const std::vector<std::function<void (const juce::File&)>> makers
    {
        [] (auto& place) { place.createDirectory(); },
        [] (auto& place) { place.replaceWithText ("<Preset Tags=\"a\"/>"); },
        [&] (auto& place) { choosePlace().createSymbolicLink (place, false); },
        [&] (auto& place) { elsewhere.getChildFile (std::next (letters.begin(), random.nextInt ((int) letters.size()))->first).createSymbolicLink (place, false); },
        [&] (auto& place) { elsewhere.getChildFile (choose (juce::StringArray { "Folder", "Missing", ".." })).createSymbolicLink (place, false); },
    };

    const std::vector<std::function<void (const juce::File&)>> actions
    {
        [] (auto& file) { juce::XmlElement sound ("Preset"); PresetBrowserFileHelpers::writeSound (file, sound); },
        [] (auto& file) { PresetBrowserFileHelpers::writeTags (file, { "Warm" }); },
        [] (auto& file) { PresetBrowserFileHelpers::writeNotes (file, "Mine"); },
        [&] (auto& file) { PresetFolder::move (file, choosePlace()); },
        [&] (auto& file) { PresetFolder::replacePreset (file, choosePlace()); },
        [] (auto& file) { PresetFolder::throwAway (file); },
        [] (auto& file) { PresetFolder::remove (file); },
        [&] (auto& file) { PresetCollection::importPresets ({ "PresetCollection", {}, { { "Preset", { { "FilePath", file.getRelativePathFrom (presets) } } } } }, presets, {}, true); },
        [&] (auto&) { PresetDatabase stars (presets); stars.setFavorite ({ "A" }, true); stars.save(); },
    };

    for (const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * test::randomTestSeconds(); juce::Time::getMillisecondCounterHiRes() < end;)
    {
        REQUIRE (PresetFolder::remove (presets).wasOk());
        presets.createDirectory();

        for (const auto& [name, text] : letters)
        {
            elsewhere.getChildFile (name).create();
            elsewhere.getChildFile (name).replaceWithText (text);
        }

        for (int i = 0; i < 12; ++i)
            if (const auto place = choosePlace(); ! place.exists() && place.getParentDirectory().createDirectory().wasOk())
                choose (makers) (place);

        for (int i = 0; i < 12; ++i)
        {
            const auto found = PresetBrowserFileHelpers::findPresets (nullptr, presets, true);
            CHECK (found.size() < 1000);
            choose (actions) (found.isEmpty() || random.nextBool() ? choosePlace() : choose (found));
        }

        for (const auto& [name, text] : letters)
            REQUIRE_MESSAGE ((elsewhere.getChildFile (name).existsAsFile() && elsewhere.getChildFile (name).loadFileAsString() == text), name);
    }
}
