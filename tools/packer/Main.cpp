#include "base/system/FileSearch.h"
#include "tools/host/CommandLine.h"
#include "tools/packer/Packer.h"
#include <iostream>

static constexpr auto usage = R"(Packs WAV files and sample maps into what the sampler plays.

  packer --wav=FOLDER --samples=FOLDER --maps=FOLDER [--archive=FILE.or1 [--part-size=MEGABYTES]] [--full-dynamics] MAP.xml...|FOLDER

A folder stands for all maps in it, and in the folders below.

  --wav            the WAV files that the maps name as "{PROJECT_FOLDER}name.wav"; 16 or 24 bit
  --samples        gets the channel files (.ch1, .ch2 ...)
  --maps           gets the finished maps
  --archive        also writes an archive that installs the same channel files
  --part-size      splits the archive into parts of this size
  --full-dynamics  keeps more than 16 bits of quiet passages
)";

int main (int argc, char* argv[])
{
    auto arguments = host::readCommandLine (argc, argv);
    const auto getFile = [&] (const char* option) { return juce::File::getCurrentWorkingDirectory().getChildFile (arguments.removeValueForOption (option)); };

    const auto wantsHelp = arguments.removeOptionIfFound ("--help|-h");

    if (wantsHelp || ! (arguments.containsOption ("--wav") && arguments.containsOption ("--samples") && arguments.containsOption ("--maps")))
    {
        std::cout << usage;
        return wantsHelp ? 0 : 1;
    }

    orva::packer::Settings settings;
    settings.wavFolder = getFile ("--wav");
    settings.sampleFolder = getFile ("--samples");
    settings.mapFolder = getFile ("--maps");
    settings.fullDynamics = arguments.removeOptionIfFound ("--full-dynamics");

    if (arguments.containsOption ("--archive"))
        settings.archive = getFile ("--archive");

    if (arguments.containsOption ("--part-size"))
        settings.maxPartSize = arguments.removeValueForOption ("--part-size").getLargeIntValue() << 20;

    if (arguments.size() == 1 && arguments[0].resolveAsFile().isDirectory())
    {
        settings.draftFolder = arguments[0].resolveAsFile();
        settings.maps = orva::findFiles (settings.draftFolder, true, "*.xml;*.XML");
        settings.maps.sort();
    }
    else
    {
        for (const auto& map : arguments.arguments)
            settings.maps.add (map.resolveAsFile());
    }

    try
    {
        orva::packer::pack (settings, [] (const juce::String& line) { std::cout << line << std::endl; });
        return 0;
    }
    catch (const std::exception& problem)
    {
        std::cerr << problem.what() << std::endl;
        return 1;
    }
}
