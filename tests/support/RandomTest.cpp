#include "tests/support/RandomTest.h"

#include <doctest/doctest.h>

namespace orva::test
{

bool isLongRun()
{
    return juce::SystemStats::getEnvironmentVariable ("ORVA_LONG_TESTS", {}) == "1";
}

double randomTestSeconds()
{
    return isLongRun() ? 180.0 : 3.0;
}

juce::int64 randomTestSeed()
{
    static const auto usual = isLongRun() ? juce::Time::currentTimeMillis() : juce::int64 (1);
    const auto chosen = juce::SystemStats::getEnvironmentVariable ("ORVA_SEED", {});
    return chosen.isEmpty() ? usual : chosen.getLargeIntValue();
}

void playAtRandom (PlayedInstrument& instrument, std::vector<RandomPlayer::Action> actions, RandomPlayer::Settings settings)
{
    settings.seconds = randomTestSeconds();
    settings.seed = randomTestSeed();

    for (auto& problem : RandomPlayer (instrument, std::move (actions)).play (settings))
        FAIL_CHECK (problem.toStdString());
}

} // namespace orva::test
