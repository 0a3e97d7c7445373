#include "base/checked/CheckedInput.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/PresetDatabase.h"
#include "tests/support/SampleArchive.h"
#include "tests/support/TestHome.h"
#include "tests/support/player/RunLength.h"

#include <doctest/doctest.h>
#include <spawn.h>
#include <sys/wait.h>

using namespace orva;
using namespace orva::test;

namespace
{

constexpr const char *homeVariable = "ORVA_SHARED_HOME", *numberVariable = "ORVA_SHARED_NUMBER";
constexpr int numProcesses = 2;

juce::XmlElement makePreset (const juce::String& name)
{
    juce::XmlElement preset ("Preset");
    preset.setAttribute ("Name", name);
    preset.createNewChildElement ("Content")->setAttribute ("Text", juce::String::repeatedString (name, 1000));
    return preset;
}

juce::Identifier getKey (int process, int number)    { return "Preset_" + juce::String (process) + "_" + juce::String (number); }

bool install (const juce::File& home)
{
    olac::OlacArchiver::ExtractData data;
    data.archiveFile = home.getChildFile ("Samples.or1");
    data.targetDirectory = home.getChildFile ("Samples");
    data.overwriteMode = olac::OlacArchiver::overwriteAlways;
    return olac::OlacArchiver (nullptr, nullptr).extractSampleData (data);
}

/** Another program, as a host with the plug-in is. */
pid_t startProcess (const juce::File& home, int number)
{
    setenv (homeVariable, home.getFullPathName().toRawUTF8(), 1);
    setenv (numberVariable, juce::String (number).toRawUTF8(), 1);
    char program[] = "/proc/self/exe", filter[] = "-tc=shared home: one of the processes", noSkip[] = "--no-skip", minimal[] = "--minimal";
    char* arguments[] { program, filter, noSkip, minimal, nullptr };
    pid_t process = -1;
    posix_spawn (&process, program, nullptr, nullptr, arguments, environ);
    unsetenv (homeVariable);
    return process;
}

} // namespace

TEST_CASE ("shared home: one of the processes" * doctest::skip())
{
    const juce::File home (juce::SystemStats::getEnvironmentVariable (homeVariable, {}));
    const auto number = juce::SystemStats::getEnvironmentVariable (numberVariable, {}).getIntValue();
    const auto shared = home.getChildFile ("Shared.preset");
    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * (isLongRun() ? 60.0 : 2.0);
    int numSaved = 0;

    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        const auto name = getKey (number, numSaved++).toString();
        REQUIRE (PresetBrowserFileHelpers::writePreset (home.getChildFile (name + ".preset"), makePreset (name)));

        PresetDatabase favourites (home);
        favourites.setFavorite ({ name }, true);
        REQUIRE (favourites.save());

        // Each edits other parts of one preset, which is always whole.
        if (number == 0)
        {
            auto sound = makePreset (name);
            REQUIRE (PresetBrowserFileHelpers::writeTags (shared, { name }));
            REQUIRE (PresetBrowserFileHelpers::writeSound (shared, sound));
            REQUIRE (PresetBrowserFileHelpers::getTags (shared)[0] == name);
            REQUIRE (checked::parseXml (shared)->getStringAttribute ("Name") == name);
        }
        else
        {
            REQUIRE (PresetBrowserFileHelpers::writeNotes (shared, name));
            REQUIRE (PresetBrowserFileHelpers::getNotes (shared) == name);
        }

        if (numSaved % 20 == 0)
            REQUIRE (install (home));
    }

    REQUIRE (home.getChildFile ("Number" + juce::String (number)).replaceWithText (juce::String (numSaved)));
}

TEST_CASE ("shared home: two processes save, install and read at once, and nothing is lost")
{
    const auto home = testHome().getChildFile ("Shared");
    REQUIRE (home.createDirectory());
    REQUIRE (PresetBrowserFileHelpers::writePreset (home.getChildFile ("Shared.preset"), makePreset ("Shared")));
    writeArchive (home.getChildFile ("Samples.or1"), "{}");
    REQUIRE (install (home));
    const auto channelFile = home.getChildFile ("Samples/Keys.ch1");
    juce::MemoryBlock samples, samplesAfterwards;
    REQUIRE (channelFile.loadFileAsData (samples));

    std::array<pid_t, numProcesses> processes {};

    for (int i = 0; i < numProcesses; ++i)
        processes[(size_t) i] = startProcess (home, i);

    for (const auto process : processes)
    {
        int status = -1;
        waitpid (process, &status, 0);
        CHECK (status == 0);
    }

    const PresetDatabase favourites (home);
    int numPresets = 0;

    for (int process = 0; process < numProcesses; ++process)
    {
        const auto numSaved = home.getChildFile ("Number" + juce::String (process)).loadFileAsString().getIntValue();
        CHECK (numSaved > 0);
        numPresets += numSaved;

        for (int i = 0; i < numSaved; ++i)
            REQUIRE (favourites.isFavorite ({ getKey (process, i) }));
    }

    CHECK (home.getNumberOfChildFiles (juce::File::findFiles, "Preset_*.preset") == numPresets);
    CHECK (channelFile.loadFileAsData (samplesAfterwards));
    CHECK (samples == samplesAfterwards);
    CHECK (home.getChildFile ("Samples").getNumberOfChildFiles (juce::File::findFiles) == 2);
}
