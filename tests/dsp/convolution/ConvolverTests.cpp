/*
 * Checks the partitioned FFT convolvers against a plain sum over the impulse response, the slow
 * but simple definition of the result. Noise is sent through in place, in calls of changing
 * lengths, with and without a background thread. Other tests cover the settings that must give
 * silence, and switching the thread on and off while another thread processes.
 */
#include "dsp/convolution/MultithreadedConvolver.h"

#include <doctest/doctest.h>

#include <cmath>
#include <thread>

namespace
{
using Samples = std::vector<float>;

Samples makeNoise (size_t size, int seed)
{
    juce::Random random (seed);
    Samples noise (size);

    for (auto& sample : noise)
        sample = random.nextFloat() - 0.5f;

    return noise;
}

Samples convolveDirectly (const Samples& input, const Samples& ir)
{
    Samples output (input.size());

    for (size_t i = 0; i < input.size(); ++i)
    {
        double sum = 0.0;

        // Input before the first sample counts as zero, hence k <= i. The output is as long as the
        // input, so the end of the tail is cut. Summing in double keeps the reference more exact
        // than what it judges.
        for (size_t k = 0; k < ir.size() && k <= i; ++k)
            sum += double (ir[k]) * input[i - k];

        output[i] = float (sum);
    }

    return output;
}

/** In place, in calls of changing lengths up to `longest`. */
template <typename Convolver>
Samples convolve (Convolver& convolver, Samples samples, int longest)
{
    juce::Random random (longest);

    for (size_t done = 0; done < samples.size();)
    {
        // Seeded with the longest length, so each run has the same calls. The last one is cut to
        // what is left.
        const auto length = juce::jmin (samples.size() - done, size_t (1 + random.nextInt (longest)));
        convolver.process (samples.data() + done, samples.data() + done, length);
        done += length;
    }

    return samples;
}

float getDifference (const Samples& a, const Samples& b)
{
    float worst = 0.0f;

    // A NaN would get lost in a maximum, so a value that isn't finite counts as a huge error,
    // which later samples can't lower. `b` must be at least as long as `a`.
    for (size_t i = 0; i < a.size(); ++i)
        worst = std::isfinite (a[i]) ? juce::jmax (worst, std::abs (a[i] - b[i])) : 1.0e9f;

    return worst;
}
}

TEST_CASE ("convolver: equals the direct sum in place, for every number of stages and any block size")
{
    struct Case { size_t head, tail, irLength; };
    const auto input = makeNoise (4000, 1);

    // The responses are shorter than, equal to and longer than the tail block, which may itself be
    // smaller than the head block. Calls of 1 to 700 samples fall below, on and across block
    // borders.
    for (auto c : { Case { 64, 256, 1 }, { 64, 256, 256 }, { 64, 256, 400 }, { 64, 256, 1500 }, { 256, 50, 900 }, { 64, 64, 700 }, { 1, 16, 90 } })
        for (int longest : { 1, 50, 64, 700 })
            for (bool threaded : { false, true })
            {
                CAPTURE (c.head);
                CAPTURE (c.irLength);
                CAPTURE (longest);
                CAPTURE (threaded);

                const auto ir = makeNoise (c.irLength, 2);
                const auto expected = convolveDirectly (input, ir);

                orva::MultithreadedConvolver convolver (threaded ? 0 : 3);
                convolver.setUseBackgroundThread (threaded);
                convolver.init (c.head, c.tail, ir.data(), ir.size());
                CHECK (getDifference (convolve (convolver, input, longest), expected) < 2.0e-5f);

                convolver.reset();
                // After a reset, silence must give exact silence. 2000 samples are more than the
                // longest response of 1500, so a leftover tail would show. The response itself
                // survives, as the next run needs no new init().
                CHECK (convolve (convolver, Samples (2000), longest) == Samples (2000));
                convolver.reset();
                CHECK (getDifference (convolve (convolver, input, longest), expected) < 2.0e-5f);

                fftconvolver::FFTConvolver uniform (0);
                uniform.init (c.head, ir.data(), ir.size());
                CHECK (getDifference (convolve (uniform, input, longest), expected) < 2.0e-5f);
            }
}

TEST_CASE ("convolver: silent without an audible impulse or a block size")
{
    const auto input = makeNoise (500, 3);
    // These samples aren't zero, but so small that the convolver treats the response as none.
    const Samples inaudible (300, 0.0000009f), audible (300, 0.5f);
    fftconvolver::TwoStageFFTConvolver convolver (0);

    // Compares for exact zeros, so even a faint remainder of an earlier setting fails.
    auto isSilent = [&] { return convolve (convolver, input, 100) == Samples (500); };

    CHECK (isSilent());
    convolver.init (64, 128, inaudible.data(), inaudible.size());
    CHECK (isSilent());
    convolver.init (0, 128, audible.data(), audible.size());
    CHECK (isSilent());
    convolver.init (64, 0, audible.data(), audible.size());
    CHECK (isSilent());
    convolver.init (64, 128, audible.data(), audible.size());
    CHECK_FALSE (isSilent());
    // Comes after a setting that did sound, so the silence is due to the release.
    convolver.releaseBuffers();
    CHECK (isSilent());
}

TEST_CASE ("convolver: the background thread comes and goes while audio runs")
{
    const auto input = makeNoise (20000, 4), ir = makeNoise (600, 5);
    const auto expected = convolveDirectly (input, ir);
    orva::MultithreadedConvolver convolver (0);
    convolver.init (32, 64, ir.data(), ir.size());

    Samples output;
    std::atomic<bool> done { false };
    // The output is stored before `done` is set, and the main thread reads it only after join().
    std::thread audio ([&] { output = convolve (convolver, input, 100); done = true; });

    // Switches as fast as it can until the audio is through. A block lost or added twice at a
    // switch would make the output differ from the direct sum.
    for (bool use = true; ! done; use = ! use)
        convolver.setUseBackgroundThread (use);

    audio.join();
    CHECK (getDifference (output, expected) < 2.0e-5f);
}
