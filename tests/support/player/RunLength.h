#pragma once

#include <juce_core/juce_core.h>

namespace orva::test
{

/** True in `./test --long`: random tests and fuzzers then run for minutes with a new seed. */
bool isLongRun();

/** How long a random test or fuzzer runs: a few seconds, in a long run some minutes. */
double randomTestSeconds();

/** Fixed, in a long run new each time; ORVA_SEED in the environment overrides it. */
juce::int64 randomTestSeed();

} // namespace orva::test
