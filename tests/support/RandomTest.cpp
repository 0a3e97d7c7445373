#include "tests/support/RandomTest.h"

#include <doctest/doctest.h>

namespace orva::test
{

void playAtRandom (PlayedInstrument& instrument, std::vector<RandomPlayer::Action> actions, RandomPlayer::Settings settings)
{
    settings.seconds = randomTestSeconds();
    settings.seed = randomTestSeed();

    for (auto& problem : RandomPlayer (instrument, std::move (actions)).play (settings))
        if (! (settings.mayClick && problem.startsWith ("click")))
            FAIL_CHECK (problem.toStdString());
}

} // namespace orva::test
