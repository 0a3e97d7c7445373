#include <doctest/doctest.h>
#include "core/presets/FactoryPresets.h"

namespace orva::test
{

TEST_CASE ("factory presets are written once and completely")
{
    const auto folder = juce::File::createTempFile ("presets");
    const juce::ValueTree collection ("Presets", {}, { { "Folder", { { "FileName", "Keys" }, { "isDirectory", true } },
                                                         { { "PresetFile", { { "FileName", "Soft" } }, { { "Preset", { { "Version", "1.3.2" } } } } } } } });

    CHECK (extractFactoryPresets ({}, folder).failed());
    CHECK_FALSE (folder.exists());

    REQUIRE (extractFactoryPresets (collection, folder).wasOk());
    const auto preset = folder.getChildFile ("Keys/Soft.preset");
    CHECK (juce::parseXML (preset)->getStringAttribute ("Version") == "1.3.2");

    // A preset that the user has deleted stays away.
    preset.deleteFile();
    CHECK (extractFactoryPresets (collection, folder).wasOk());
    CHECK_FALSE (preset.exists());
    folder.deleteRecursively();
}

} // namespace orva::test
