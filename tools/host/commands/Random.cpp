#include "tests/support/player/RunLength.h"
#include "tools/host/PluginPlayer.h"
#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

namespace
{
using orva::test::RandomPlayer;

RandomPlayer::Settings getPlayerSettings (const Arguments& arguments)
{
    const auto settings = getRenderSettings (arguments);
    return { .seconds = getNumber (arguments, "--seconds", orva::test::randomTestSeconds()),
             .seed = static_cast<juce::int64> (getNumber (arguments, "--seed", static_cast<double> (orva::test::randomTestSeed()))),
             .sampleRate = settings.sampleRate,
             .largestBlock = settings.largestBlock,
             .changingBlockSizes = settings.changingBlocks,
             .onOneThread = settings.onMainThread };
}

void failWith (const juce::StringArray& problems)
{
    if (! problems.isEmpty())
        juce::ConsoleApplication::fail (problems.joinIntoString ("\n"));
}

/** Resident memory of this process. */
double getMegabytes()
{
    const auto pages = juce::StringArray::fromTokens (juce::File ("/proc/self/statm").loadFileAsString(), false)[1].getDoubleValue();
    return pages * juce::SystemStats::getPageSize() / (1024.0 * 1024.0);
}
}

void playRandomly (Plugin& plugin, const Arguments& arguments)
{
    const auto instance = plugin.create();
    const auto& parameters = instance->getParameters();
    juce::MemoryBlock state;
    instance->getStateInformation (state);

    std::vector<RandomPlayer::Action> actions {
        { "save state", [&] (juce::Random&) { state.reset(); instance->getStateInformation (state); } },
        { "restore state", [&] (juce::Random&) { instance->setStateInformation (state.getData(), static_cast<int> (state.getSize())); } },
        { "change program", [&] (juce::Random& random) { instance->setCurrentProgram (random.nextInt (juce::jmax (1, instance->getNumPrograms()))); } },
    };

    for (auto* parameter : parameters)
        if (parameter->isAutomatable())
            actions.push_back ({ "set " + parameter->getName (100), [=] (juce::Random& random) { parameter->setValue (random.nextFloat()); } });

    PluginPlayer player (*instance);
    failWith (RandomPlayer (player, actions).play (getPlayerSettings (arguments)));
    std::cout << "Played without a problem\n";
}

void checkInstances (Plugin& plugin, const Arguments& arguments)
{
    const auto wanted = juce::jmax (1, static_cast<int> (getNumber (arguments, "--number", 20)));
    const auto playing = plugin.create();
    std::vector<PluginPointer> others;
    int created = 0;
    double slowest = 0.0, memoryAfterFirst = 0.0;

    const auto replaceSome = [&] (juce::Random& random)
    {
        if (created == wanted)
            return;

        if (others.size() == 4)
            others.erase (others.begin() + random.nextInt (4));

        const auto start = juce::Time::getMillisecondCounterHiRes();
        others.push_back (plugin.create());
        slowest = juce::jmax (slowest, juce::Time::getMillisecondCounterHiRes() - start);

        if (++created == juce::jmin (4, wanted))
            memoryAfterFirst = getMegabytes();
    };

    PluginPlayer player (*playing);
    auto settings = getPlayerSettings (arguments);
    settings.seconds = 1.0;

    while (created < wanted)
    {
        failWith (RandomPlayer (player, { { "replace an instance", replaceSome } }).play (settings));
        ++settings.seed;
    }

    std::cout << "Created and deleted " << created << " instances while another one played; the slowest took "
              << juce::String (slowest, 0) << " ms, memory grew by " << juce::String (getMegabytes() - memoryAfterFirst, 1) << " MB after the first few\n";
}

} // namespace host
