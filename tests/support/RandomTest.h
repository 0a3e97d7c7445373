#pragma once

#include "tests/support/player/RandomPlayer.h"
#include "tests/support/player/RunLength.h"

namespace orva::test
{

/** Plays the instrument at random (see RandomPlayer) and fails the test for each problem. Duration and seed are filled in. */
void playAtRandom (PlayedInstrument&, std::vector<RandomPlayer::Action>, RandomPlayer::Settings = {});

} // namespace orva::test
