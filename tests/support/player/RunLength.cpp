#include "tests/support/player/RunLength.h"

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

} // namespace orva::test
