/*
 * Measures delays by sending a rising count through the line: the difference between what goes in
 * and what comes out is the delay in samples. With that it checks rounding and limits, crossfades
 * between delay times, clearing, and that processing in blocks equals processing single samples.
 * The ramp has to run for longer than the delay before its reading means anything, so the tests
 * skip ahead first.
 */
#include "dsp/DelayLine.h"

#include <doctest/doctest.h>
#include <limits>

using namespace orva;

namespace
{
using Line = DelayLine<4096>;

/** Feeds the numbers 1, 2, 3 ...: what comes out tells how long it took. */
struct Ramp
{
    float next (Line& line)
    {
        time += 1.0f;
        // With a delay of 100, sample 500 brings out 400, and the result is 100. During a
        // crossfade the two outputs mix linearly, so the result is the equally mixed delay.
        return time - line.getDelayedValue (time);
    }

    void skip (Line& line, int numSamples)
    {
        while (--numSamples >= 0)
            next (line);
    }

    float time = 0.0f;
};
} // namespace

TEST_CASE ("a delay line delays by what it can hold")
{
    struct Case { double request; float delay; };

    // Fractions are cut off, but a value a rounding error below a whole number still counts as
    // that number. The limit is one less than the size, and negative or NaN requests mean no
    // delay.
    for (auto c : { Case { 0.0, 0.0f }, Case { 1.9, 1.0f }, Case { 700.0, 700.0f }, Case { 699.99999999, 700.0f }, Case { 4096.0, 4095.0f }, Case { 1.0e30, 4095.0f },
                    Case { -5.0, 0.0f }, Case { std::numeric_limits<double>::quiet_NaN(), 0.0f } })
    {
        Line line;
        Ramp ramp;
        line.setDelayTimeSamples (c.request);
        // 6000 samples are more than the longest delay of 4095 and the usual fade of 1024, so both
        // are over.
        ramp.skip (line, 6000);
        CHECK (ramp.next (line) == c.delay);
    }

    Line line;
    Ramp ramp;
    line.prepareToPlay (48000.0);
    line.setFadeTimeSamples (0);
    line.setDelayTimeSeconds (0.01);
    ramp.skip (line, 1000);
    CHECK (ramp.next (line) == 480.0f);

    // One second is more than the line holds at either rate, so the limit shows: it doubles at
    // 96000 Hz and goes back at 44100 Hz.
    for (const auto& [rate, longest] : { std::pair (96000.0, 8191.0f), std::pair (44100.0, 4095.0f) })
    {
        line.prepareToPlay (rate);
        line.setDelayTimeSeconds (1.0);
        ramp.skip (line, 10000);
        CHECK (ramp.next (line) == longest);
    }
}

TEST_CASE ("a new delay time is crossfaded in, and the latest request during a crossfade follows it")
{
    Line line;
    Ramp ramp;
    line.setDelayTimeSamples (100);
    ramp.skip (line, 3000);

    line.setDelayTimeSamples (2000); // replaced before it sounds
    line.setDelayTimeSamples (300);

    for (int i = 0; i < 1024; ++i)
    {
        if (i == 500)
            line.setDelayTimeSamples (700);

        if (i == 600)
            line.setDelayTimeSamples (0);

        // The fade runs from 100 towards 300, so halfway, at i = 512, it reads 200. The requests
        // for 700 and 0 made on the way must not bend it.
        CHECK (ramp.next (line) == doctest::Approx (100.0f + 200.0f * static_cast<float> (i) / 1024.0f).epsilon (1.0e-4));
    }

    // The next fade starts at once and goes to 0, the last request; 700 is never heard. Halfway it
    // reads 150.
    for (int i = 0; i < 1024; ++i)
        CHECK (ramp.next (line) == doctest::Approx (300.0f - 300.0f * static_cast<float> (i) / 1024.0f).epsilon (1.0e-4));

    CHECK (ramp.next (line) == 0.0f);
}

TEST_CASE ("a cleared delay line plays nothing old, even with a longer delay")
{
    Line line;
    std::vector<float> samples (5000, 1.0f);

    line.setDelayTimeSamples (50);
    line.processBlock (samples.data(), 5000);
    line.clear();
    // The delay now reaches much further back than the 50 samples in use before, so clearing must
    // have wiped the whole memory.
    line.setDelayTimeSamples (3000);

    std::fill (samples.begin(), samples.end(), 0.0f);
    line.processBlock (samples.data(), 5000);
    CHECK (std::all_of (samples.begin(), samples.end(), [] (float s) { return s == 0.0f; }));
}

TEST_CASE ("a delay line sounds the same in blocks and sample by sample, whatever is asked of it")
{
    juce::Random random (1);
    auto inBlocks = std::make_unique<DelayLine<64>>(), bySamples = std::make_unique<DelayLine<64>>();
    const auto changeBoth = [&] (auto&& change) { change (*inBlocks); change (*bySamples); };

    for (int round = 0; round < 20000; ++round)
    {
        // The value is drawn before the choice, in every round. Values up to 69 go beyond what 64
        // samples can hold, and a change may come in the middle of a fade.
        switch (const auto value = random.nextInt (70); random.nextInt (12))
        {
            case 0:  changeBoth ([&] (auto& line) { line.setDelayTimeSamples (value); }); break;
            case 1:  changeBoth ([&] (auto& line) { line.setFadeTimeSamples (value); }); break;
            case 2:  changeBoth ([&] (auto& line) { line.clear(); }); break;
            default: break;
        }

        std::vector<float> samples (static_cast<size_t> (random.nextInt (200))), expected;

        for (auto& sample : samples)
        {
            sample = random.nextFloat();
            // The expected output is made from the input first, since processBlock() then
            // overwrites the samples. Blocks of 0 to 199 samples include empty ones and ones
            // longer than the line.
            expected.push_back (bySamples->getDelayedValue (sample));
        }

        inBlocks->processBlock (samples.data(), static_cast<int> (samples.size()));
        REQUIRE (samples == expected);
    }
}
