#include <doctest/doctest.h>
#include "core/pools/FrontendHandler.h"
#include "core/settings/MidiChannelFilterData.h"
#include "core/settings/OrvaSettings.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/TestHome.h"

namespace orva::test
{

static juce::File getFile (const char* name)
{
    return FrontendHandler::getAppDataDirectory().getChildFile (name);
}

TEST_CASE ("global settings: defaults, what a file gives, and what is written at the end")
{
    struct { const char* file; double scale; bool openGL; int multiplier; } cases[]
    {
        { nullptr, 1.0, false, 2 },
        { "not XML", 1.0, false, 2 },
        { "<Other SCALE_FACTOR=\"1.5\"/>", 1.5, false, 2 },
        { "<GLOBAL_SETTINGS OPEN_GL=\"yes\" VOICE_AMOUNT_MULTIPLIER=\"4\" SAMPLES_FOUND=\"1\"/>", 1.0, true, 4 },
        { "<GLOBAL_SETTINGS OPEN_GL=\"no\" SAMPLES_FOUND=\"1\"/>", 1.0, false, 2 },
        { "<GLOBAL_SETTINGS MIDI_CHANNELS=\"0\"/>", 1.0, false, 2 }
    };

    for (const auto& c : cases)
    {
        getFile ("GeneralSettings.xml").deleteFile();

        if (c.file != nullptr)
            getFile ("GeneralSettings.xml").replaceWithText (c.file);

        {
            HeadlessInstance instance;
            auto& settings = instance.getGlobalSettingManager();
            settings.loadGlobalSettings (&instance);

            CHECK (settings.getScaleFactor() == c.scale);
            CHECK (settings.useOpenGL == c.openGL);
            CHECK (settings.voiceAmountMultiplier == c.multiplier);
            CHECK (settings.channelData == 1);
        }

        const auto written = juce::parseXML (getFile ("GeneralSettings.xml"));
        REQUIRE (written != nullptr);
        CHECK (written->hasTagName ("GLOBAL_SETTINGS"));
        CHECK (written->getDoubleAttribute ("SCALE_FACTOR") == c.scale);
        CHECK (written->getIntAttribute ("VOICE_AMOUNT_MULTIPLIER") == c.multiplier);
    }
}

TEST_CASE ("global settings: a scale that can't be seen isn't taken")
{
    for (auto* factor : { "0", "-1", "nan", "inf", "1e9" })
    {
        CAPTURE (factor);
        getFile ("GeneralSettings.xml").replaceWithText ("<GLOBAL_SETTINGS SCALE_FACTOR=\"" + juce::String (factor) + "\"/>");
        HeadlessInstance instance;
        instance.getGlobalSettingManager().loadGlobalSettings (&instance);
        CHECK (instance.getGlobalSettingManager().getScaleFactor() == 1.0);
    }
}

TEST_CASE ("global settings: an instance that closes later keeps what another one has changed")
{
    getFile ("GeneralSettings.xml").deleteFile();

    {
        HeadlessInstance later;
        later.getGlobalSettingManager().loadGlobalSettings (&later);
        later.getGlobalSettingManager().useOpenGL = true;

        HeadlessInstance earlier;
        earlier.getGlobalSettingManager().loadGlobalSettings (&earlier);
        earlier.getGlobalSettingManager().voiceAmountMultiplier = 4;
    }

    HeadlessInstance next;
    next.getGlobalSettingManager().loadGlobalSettings (&next);
    CHECK (next.getGlobalSettingManager().useOpenGL);
    CHECK (next.getGlobalSettingManager().voiceAmountMultiplier == 4);
}

TEST_CASE ("global settings: what the user changes is written at once, and no close undoes it")
{
    const auto getWritten = [] { return juce::parseXML (getFile ("GeneralSettings.xml"))->getDoubleAttribute ("SCALE_FACTOR"); };

    {
        HeadlessInstance first;
        first.getGlobalSettingManager().loadGlobalSettings (&first);
        first.getGlobalSettingManager().setScaleFactor (1.5);
        CHECK (getWritten() == 1.5);

        HeadlessInstance second;
        second.getGlobalSettingManager().loadGlobalSettings (&second);
        second.getGlobalSettingManager().setScaleFactor (1.25);
        first.getGlobalSettingManager().voiceAmountMultiplier = 4;
        first.getGlobalSettingManager().save();
        CHECK (getWritten() == 1.25);
    }

    CHECK (getWritten() == 1.25);
}

TEST_CASE ("settings tree: stored values, defaults, and the file of the audio device")
{
    getFile ("DeviceSettings.xml").replaceWithText ("<DEVICESETUP SCALE_FACTOR=\"1.25\"><Something/></DEVICESETUP>");

    HeadlessInstance instance;
    auto& settings = instance.getGlobalSettingManager().getSettings();

    CHECK (instance.getGlobalSettingManager().getScaleFactor() == 1.25);
    CHECK (settings.data.getChildWithName (SettingIds::AudioSettings).getNumChildren() == 0);
    CHECK (settings.data.getChildWithName (SettingIds::OtherSettings).getNumChildren() == 4);

    CHECK (settings.getSetting (SettingIds::EnableAutosave).isBool());
    CHECK (settings.getSetting (SettingIds::EnableCallstack) == juce::var ("No"));
    CHECK (settings.getSetting (SettingIds::AutosaveInterval) == juce::var (5));
    CHECK (settings.getSetting (SettingIds::CompileTimeout) == juce::var (5.0));
    CHECK (settings.getSetting (SettingIds::OrvaPath).isVoid());
    CHECK (settings.getSetting ("Nonsense").isVoid());
    CHECK (settings.getSetting (SettingIds::MidiChannels) == juce::var ("All channels"));

    instance.getGlobalSettingManager().channelData = 3;
    CHECK (settings.getSetting (SettingIds::MidiChannels) == juce::var ("Channel 1"));
}

TEST_CASE ("MIDI channel filter: its integer form")
{
    struct { int data; bool all, first, last; int exported; } cases[]
    {
        { 1, true, true, true, 1 }, { -1, true, true, true, 1 }, { 2, false, true, false, 2 }, { 1 << 16, false, false, true, 1 << 16 },
        { 0, false, false, false, 0 }, { 1 << 17, false, false, false, 0 }, { std::numeric_limits<int>::min(), false, false, false, 0 }
    };

    MidiChannelFilterData filter;
    CHECK (filter.areAllChannelsEnabled());

    for (const auto& c : cases)
    {
        CAPTURE (c.data);
        filter.restoreFromData (c.data);
        CHECK (filter.areAllChannelsEnabled() == c.all);
        CHECK (filter.isChannelEnabled (1) == c.first);
        CHECK (filter.isChannelEnabled (16) == c.last);
        CHECK (filter.exportData() == c.exported);
    }
}

} // namespace orva::test
