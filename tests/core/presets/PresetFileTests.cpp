#include <doctest/doctest.h>
#include "core/presets/PresetBrowserFileHelpers.h"
#include "tests/support/TestHome.h"

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

using namespace orva;

TEST_CASE ("A process that dies while it saves a preset leaves the old file or the new one")
{
    const auto file = test::testHome().getChildFile ("Mine.preset");

    juce::XmlElement presets[] { juce::XmlElement ("Preset"), juce::XmlElement ("Preset") };
    juce::StringArray texts;

    for (auto& preset : presets)
    {
        preset.setAttribute ("Notes", juce::String::repeatedString (texts.isEmpty() ? "old " : "new ", 50000));
        REQUIRE (PresetBrowserFileHelpers::writePreset (file, preset));
        texts.add (file.loadFileAsString());
    }

    for (int i = 0; i < 30; ++i)
    {
        const auto saving = fork();

        if (saving == 0)
            for (;;)
                for (auto& preset : presets)
                    PresetBrowserFileHelpers::writePreset (file, preset);

        usleep (static_cast<useconds_t> (300 * i));
        kill (saving, SIGKILL);
        waitpid (saving, nullptr, 0);

        CHECK (texts.contains (file.loadFileAsString()));
        CHECK (PresetBrowserFileHelpers::findPresets (nullptr, file.getParentDirectory(), false).size() == 1);
    }
}
