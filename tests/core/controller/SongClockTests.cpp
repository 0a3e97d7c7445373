#include <doctest/doctest.h>
#include "core/controller/SongClock.h"

namespace orva::test
{

/** A host's block as the renderer plays it. */
static void play (SongClock& clock, int numSamples)
{
    clock.begin();
    clock.moveTree (clock.countNewSamples (numSamples));
    clock.handOut (numSamples);
}

TEST_CASE ("song clock: the tree renders in whole steps, and is never more than one ahead")
{
    SongClock clock;
    clock.restart (1000.0);

    for (const auto size : { 1, 7, 3, 64, 5, 0, 100 })
    {
        play (clock, size);
        CHECK (clock.getNumAhead() >= 0);
        CHECK (clock.getNumAhead() < 8);
    }

    CHECK (clock.getTime() == doctest::Approx (0.184));     // 180 samples
    CHECK (clock.getUnheardTime() == 0.0);
}

TEST_CASE ("song clock: silence belongs to the song once that has begun, and is made up for unheard")
{
    SongClock clock;
    clock.restart (1000.0);
    clock.miss (500);
    CHECK (clock.getTime() == 0.0);

    play (clock, 100);      // 104 of the tree
    clock.miss (100);
    CHECK (clock.getNumMissed() == 96);
    CHECK (clock.getTime() == doctest::Approx (0.2));

    {
        const SongClock::CatchingUp catchingUp (clock);
        CHECK (clock.getNumMissed() == 0);
        CHECK (clock.getTime() == doctest::Approx (0.104));
        clock.moveTree (clock.countNewSamples (0));
    }

    CHECK (clock.getNumAhead() == 0);
    CHECK (clock.getTime() == doctest::Approx (0.2));
    CHECK (clock.getUnheardTime() == doctest::Approx (0.096));
}

TEST_CASE ("song clock: what is rendered beside the song doesn't move it")
{
    SongClock clock;
    clock.restart (1000.0);
    play (clock, 100);
    clock.miss (50);

    {
        const SongClock::BesideSong besideSong (clock);
        play (clock, 64);
        clock.miss (64);
        CHECK (clock.getUnheardTime() == 0.0);      // it goes on as if nothing was
    }

    CHECK (clock.getNumMissed() == 46);
    CHECK (clock.getTime() == doctest::Approx (0.15));
    CHECK (clock.getUnheardTime() == doctest::Approx (-0.064));
}

TEST_CASE ("song clock: the song goes on where the host starts its audio again, also at another rate or none")
{
    SongClock clock;
    CHECK_FALSE (clock.restart (1000.0));
    play (clock, 96);
    clock.miss (104);

    CHECK (clock.restart (0.0));
    play (clock, 64);
    CHECK (clock.restart (2000.0));
    CHECK (clock.getTime() == doctest::Approx (0.2));
    CHECK (clock.getNumAhead() == 0);

    play (clock, 200);
    CHECK (clock.getTime() == doctest::Approx (0.3));
}

} // namespace orva::test
