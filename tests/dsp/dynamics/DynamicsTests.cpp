#include "dsp/dynamics/SimpleComp.h"
#include "dsp/dynamics/SimpleGate.h"
#include "dsp/dynamics/SimpleLimit.h"

#include <doctest/doctest.h>

using namespace chunkware_simple;

namespace
{
/** Feeds a constant frame and returns the last output of the left channel. */
template <typename Processor>
double hold (Processor& processor, double left, double right, int numFrames)
{
    auto l = 0.0;

    for (int i = 0; i < numFrames; ++i)
    {
        auto r = right;
        l = left;
        processor.process (l, r);
    }

    return l;
}
} // namespace

TEST_CASE ("the gate opens and closes with its time constants, for both channels together")
{
    SimpleGate gate;
    gate.setSampleRate (48000.0);
    gate.setThresh (-20.0);

    CHECK (hold (gate, 0.05, 0.09, 4800) == 0.0);
    CHECK (hold (gate, 0.05, 0.5, 48) == doctest::Approx (0.05 * (1.0 - std::exp (-1.0)))); // 1 ms
    hold (gate, 0.05, 0.5, 4800);
    CHECK (hold (gate, 0.05, 0.05, 4800) == doctest::Approx (0.05 * std::exp (-1.0))); // 100 ms
}

TEST_CASE ("the compressor settles on its slope")
{
    struct Case { double threshold, slope, input, output; };

    for (auto c : { Case { -20.0, 0.25, 1.0, decibelsToGain (-15.0) }, Case { -20.0, 1.0, 0.8, 0.8 }, Case { -20.0, 0.25, 0.05, 0.05 } })
    {
        SimpleComp compressor;
        compressor.setThresh (c.threshold);
        compressor.setRatio (c.slope);
        CHECK (hold (compressor, c.input, 0.0, 44100) == doctest::Approx (c.output));
    }
}

TEST_CASE ("the limiter delays by its attack")
{
    struct Case { double attack, sampleRate; int latency; };

    for (auto c : { Case { 0.0, 44100.0, 0 }, Case { 0.0, 192000.0, 3 }, Case { 1.0, 44100.0, 44 }, Case { 100.0, 48000.0, 4095 },
                    Case { 80.0, 192000.0, 15360 } })
    {
        SimpleLimit limiter;
        limiter.setSampleRate (c.sampleRate);
        limiter.setAttack (c.attack);
        limiter.initRuntime();
        REQUIRE (limiter.getLatency() == c.latency);

        CHECK ((c.latency == 0 || hold (limiter, 0.5, 0.5, c.latency) == 0.0));
        CHECK (hold (limiter, 0.5, 0.5, 1) == 0.5);
    }
}

TEST_CASE ("the limiter is down before a sudden peak comes out")
{
    SimpleLimit limiter;
    limiter.setThresh (-6.0);
    limiter.setAttack (5.0);
    limiter.initRuntime();

    const auto threshold = decibelsToGain (-6.0);
    CHECK (hold (limiter, 0.1, 0.1, 1000) == doctest::Approx (0.1));

    auto loudest = 0.0;

    for (int i = 0; i < 1000; ++i)
        loudest = std::max (loudest, hold (limiter, 2.0, 0.1, 1));

    CHECK (loudest == doctest::Approx (threshold).epsilon (0.01));
    CHECK (hold (limiter, 0.1, 0.1, 44100) == doctest::Approx (0.1));
}

TEST_CASE ("the limiter lets no peak through, however the peaks follow one another")
{
    SimpleLimit limiter;
    limiter.setAttack (2.0);
    limiter.setRelease (0.1);
    limiter.initRuntime();

    juce::Random random (1);
    auto loudest = 0.0;

    for (int i = 0; i < 100000; ++i)
    {
        // Peaks of falling height within one look-ahead are those that are easily forgotten.
        const auto isPeak = random.nextInt (40) == 0;
        loudest = std::max (loudest, std::abs (hold (limiter, isPeak ? 1.0 + 3.0 * random.nextDouble() : 0.1, 0.0, 1)));
    }

    CHECK (loudest < 1.04);
    CHECK (loudest > 0.9);
}
