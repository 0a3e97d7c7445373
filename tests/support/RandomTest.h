#pragma once

#include "tests/support/player/RandomPlayer.h"

namespace orva::test
{

/** True in `./test --long`: random tests and fuzzers then run for minutes with a new seed. */
bool isLongRun();

/** How long a random test or fuzzer runs: a few seconds, in a long run some minutes. */
double randomTestSeconds();

/** Fixed, in a long run new each time; ORVA_SEED in the environment overrides it. */
juce::int64 randomTestSeed();

/** Plays the instrument at random (see RandomPlayer) and fails the test for each problem. Duration and seed are filled in. */
void playAtRandom (PlayedInstrument&, std::vector<RandomPlayer::Action>, RandomPlayer::Settings = {});

} // namespace orva::test
