#include "tools/host/CommandLine.h"
#include "tools/packer/WavetableBank.h"
#include <iostream>

static constexpr auto usage = R"(Makes a bank for the module WavetableSynth, which belongs into the folder "audio" of an instrument.

  make_bank BANK.owt CYCLE.wav...

Each WAV file is a single cycle of a sound, of any length. "Table Index" leads from the first one to the last.
)";

int main (int argc, char* argv[])
{
    const auto arguments = host::readCommandLine (argc, argv);

    if (arguments.size() < 2 || ! arguments[0].text.endsWithIgnoreCase (".owt"))
    {
        std::cerr << usage;
        return 1;
    }

    juce::Array<juce::File> cycles;

    for (int i = 1; i < arguments.size(); ++i)
        cycles.add (arguments[i].resolveAsFile());

    try
    {
        juce::MemoryOutputStream data;
        orva::packer::makeWavetableBank (cycles).writeToStream (data);

        const auto target = arguments[0].resolveAsFile();

        if (target.getParentDirectory().createDirectory().failed() || ! target.replaceWithData (data.getData(), data.getDataSize()))
            throw std::runtime_error ("Can't write " + target.getFullPathName().toStdString());

        return 0;
    }
    catch (const std::exception& problem)
    {
        std::cerr << problem.what() << std::endl;
        return 1;
    }
}
