/*
 * Checks the preparation of impulse responses and the convolution that plays them. The impulse
 * tests look at length, level, damping and refused input after resampling and shaping a recording.
 * The convolution tests swap impulses from a second thread while a sine is playing, and look at
 * how channels are treated. Decaying noise stands in for a recorded room, and single clicks are
 * used where place and level must be known exactly.
 */
#include "dsp/convolution/Convolution.h"
#include "dsp/convolution/ImpulseResponse.h"
#include "tests/support/RealtimeGuard.h"

#include <doctest/doctest.h>

#include <complex>
#include <thread>

using namespace orva;

namespace
{
/** Noise that dies away, different on each side. */
juce::AudioBuffer<float> makeRoom (int numSamples, int seed, int numChannels = 2)
{
    juce::Random random (seed);
    juce::AudioBuffer<float> room (numChannels, numSamples);

    // The level falls by e^-5 from start to end, whatever the length. The channels are filled one
    // after the other from the same generator, which makes them differ.
    for (int c = 0; c < numChannels; ++c)
        for (int i = 0; i < numSamples; ++i)
            room.setSample (c, i, (random.nextFloat() - 0.5f) * std::exp (-5.0f * static_cast<float> (i) / static_cast<float> (numSamples)) * 0.05f);

    return room;
}

double getEnergy (const juce::AudioBuffer<float>& audio, int start, int length)
{
    // The mean square times the length gives the sum of the squares, on the first channel only.
    return juce::square (static_cast<double> (audio.getRMSLevel (0, start, length))) * length;
}

/** Of a sine, at that frequency. */
double getGainAt (const juce::AudioBuffer<float>& impulse, double frequency, double sampleRate, int start, int length)
{
    // Sums the impulse against a turning phasor, as one bin of a Fourier transform does. A single
    // sample of 0.25 gives 0.25 at any frequency.
    std::complex<double> sum;

    for (int i = start; i < start + length; ++i)
        sum += static_cast<double> (impulse.getSample (0, i)) * std::polar (1.0, juce::MathConstants<double>::twoPi * frequency * i / sampleRate);

    return std::abs (sum);
}
}

TEST_CASE ("impulse: as loud and as long at every sample rate")
{
    juce::AudioBuffer<float> recording (1, 4800), impulse;
    recording.clear();
    // The recording lasts 0.1 s, with one click at its start and a negative one after 25 ms. At
    // 8000 Hz that makes 800 samples, with the second click at 200.
    recording.setSample (0, 0, 0.5f);
    recording.setSample (0, 1200, -0.25f);

    for (const double rate : { 8000.0, 44100.0, 48000.0, 96000.0, 192000.0 })
    {
        CAPTURE (rate);
        REQUIRE (makeImpulse (recording, {}, 48000.0, { rate }, impulse).wasOk());
        CHECK (impulse.getNumSamples() == juce::roundToInt (rate / 10.0));
        // One recorded channel has to fill both sides of the impulse.
        CHECK (impulse.getSample (0, 0) == impulse.getSample (1, 0));

        // The first click is cut in the middle by its beginning.
        const auto place = static_cast<int> (rate * 0.025);
        const auto around = static_cast<int> (rate * 0.01);
        // The gain is taken over 10 ms to each side, as resampling spreads the click over its
        // neighbours. It has to stay 0.25 at every rate, though the number of samples that share
        // it changes.
        CHECK (getGainAt (impulse, 1000.0, rate, place - around, 2 * around) == doctest::Approx (0.25).epsilon (0.02));

        const auto* samples = impulse.getReadPointer (0);
        // The second click is negative, so its peak is the lowest sample. Below the recording's
        // own rate it is broader, so its place may be off by a little more.
        const auto lowest = std::min_element (samples + place - around, samples + place + around) - samples;
        CHECK (std::abs (lowest - place) <= (rate < 48000.0 ? 3 : 1));
    }
}

TEST_CASE ("impulse: its end gets quieter and darker, its beginning stays")
{
    const auto recording = makeRoom (48000, 1);
    juce::AudioBuffer<float> plain, damped, dark;
    makeImpulse (recording, {}, 48000.0, { 48000.0 }, plain);
    makeImpulse (recording, {}, 48000.0, { 48000.0, 0.1f }, damped);
    // A factor of 1 leaves the level alone, so only the cut-off, which ends at 1000 Hz, takes
    // energy away.
    makeImpulse (recording, {}, 48000.0, { 48000.0, 1.0f, 1000.0f }, dark);

    CHECK (getEnergy (damped, 0, 200) == doctest::Approx (getEnergy (plain, 0, 200)).epsilon (0.1));
    CHECK (getEnergy (damped, 47000, 1000) / getEnergy (plain, 47000, 1000) == doctest::Approx (0.0135).epsilon (0.1));     // (0.1 + 0.9 / e^4)^2

    // White noise keeps about the part of its band that lies below the cut-off.
    CHECK (getEnergy (dark, 0, 500) > 0.3 * getEnergy (plain, 0, 500));
    // 1000 Hz is about 4 percent of the 24000 Hz band, so a tenth leaves room for the cut-off
    // still falling in this stretch.
    CHECK (getEnergy (dark, 40000, 8000) < 0.1 * getEnergy (plain, 40000, 8000));
}

TEST_CASE ("impulse: what can't be used is refused")
{
    juce::AudioBuffer<float> impulse, damaged = makeRoom (1000, 1);
    // The bad value is in the second channel only, so a look at the first wouldn't find it.
    damaged.setSample (1, 500, std::numeric_limits<float>::quiet_NaN());

    CHECK (makeImpulse ({}, {}, 44100.0, {}, impulse).failed());
    CHECK (makeImpulse ({ 2, 0 }, {}, 44100.0, {}, impulse).failed());
    CHECK (makeImpulse (damaged, {}, 44100.0, {}, impulse).failed());
    CHECK (makeImpulse (makeRoom (1000, 1), {}, 0.01, {}, impulse).failed());
    CHECK (makeImpulse (makeRoom (1000, 1), { 2000, 3000 }, 44100.0, {}, impulse).failed());
    // A range that starts inside the recording is cut at its end: 1000 - 100 leaves 900 samples.
    // The negative rate is accepted and doesn't change the length.
    CHECK (makeImpulse (makeRoom (1000, 1), { 100, 3000 }, -1.0, {}, impulse).wasOk());
    CHECK (impulse.getNumSamples() == 900);
}

//==============================================================================
TEST_CASE ("convolution: impulses are exchanged while it sounds, without a click and without holding up the audio thread")
{
    for (const bool threaded : { false, true })
    {
        CAPTURE (threaded);
        Convolution convolution;
        convolution.prepare (48000.0);
        std::atomic<bool> finished { false };

        std::thread loading ([&]
        {
            for (int i = 0; i < 40; ++i)
            {
                // Lengths go from 500 to 12500 samples, and at i = 5, 13, 21 and so on the impulse
                // is empty, so sound also fades to silence and back.
                convolution.setImpulse (i % 8 == 5 ? juce::AudioBuffer<float>() : makeRoom (500 + 3000 * (i % 5), i), { 2, 128, 0, threaded });
                convolution.setEnabled (i % 7 != 3);
                juce::Thread::sleep (2);
                convolution.freePreviousImpulse();
            }

            convolution.setEnabled (true);
            // No freePreviousImpulse() follows this last exchange, which leaves one impulse for
            // the check at the end.
            convolution.setImpulse (makeRoom (20000, 99), { 2, 128, 0, threaded });
            finished = true;
        });

        juce::AudioBuffer<float> audio (2, 128);
        float last = 0.0f, largestStep = 0.0f, loudest = 0.0f;

        // Blocks run without a limit while impulses are being loaded; only then are the last 1000
        // counted down, so the final impulse is heard as well.
        for (int position = 0, blocksLeft = 1000; blocksLeft > 0; blocksLeft -= finished ? 1 : 0)
        {
            for (int i = 0; i < 128; ++i, ++position)
                for (int c = 0; c < 2; ++c)
                    audio.setSample (c, i, std::sin (static_cast<float> (position % 62832) * 0.01f));

            const juce::ScopedNoDenormals noDenormals;
            test::RealtimeGuard guard ("A convolution's block");
            convolution.process (audio.getArrayOfWritePointers(), 2, 128);

            for (int i = 0; i < 128; ++i)
            {
                largestStep = std::max (largestStep, std::abs (audio.getSample (0, i) - last));
                last = audio.getSample (0, i);
                loudest = std::max (loudest, std::abs (last));
            }
        }

        loading.join();
        CHECK (loudest > 0.1f);
        // A sine with steps of 0.01 moves by at most 1 percent of its peak per sample. 5 percent
        // leaves room for crossfades but not for a click.
        CHECK (largestStep < 0.05f * loudest);
        CHECK (convolution.freePreviousImpulse());
    }
}

TEST_CASE ("convolution: each channel has its own part of the impulse; others stay")
{
    juce::AudioBuffer<float> impulse (2, 300), audio (4, 4000);
    impulse.clear();
    impulse.setSample (0, 0, 1.0f);
    impulse.setSample (1, 299, 0.5f);
    audio.clear();

    // The clicks come late, at 3000, by which time the new impulse has to sound at its full level.
    for (int c = 0; c < 4; ++c)
        audio.setSample (c, 3000, 1.0f);

    Convolution convolution;
    convolution.prepare (48000.0);
    convolution.setImpulse (impulse, { 3, 64 });
    CHECK (convolution.process (audio.getArrayOfWritePointers(), 4, 4000));

    // The first channel gets its click back unchanged; the second gets it at half level, 299
    // samples later. The impulse has two channels, so the other two pass through.
    for (const auto& [channel, sample, level] : { std::tuple (0, 3000, 1.0f), std::tuple (1, 3299, 0.5f), std::tuple (2, 3000, 1.0f), std::tuple (3, 3000, 1.0f) })
    {
        CHECK (audio.getSample (channel, sample) == doctest::Approx (level));
        CHECK (audio.getMagnitude (channel, 0, 2999) < 0.00001f);
    }

    convolution.setImpulse ({}, {});

    for (int i = 0; i < 3; ++i)
        convolution.process (audio.getArrayOfWritePointers(), 4, 4000);

    // Covers all four channels: without an impulse the result is exact silence, also where the
    // click passed through before.
    CHECK (audio.getMagnitude (0, 4000) == 0.0f);
}
