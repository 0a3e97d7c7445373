/*
 * Compares orva's biquad filter, with a fixed and with a changing frequency, with JUCE's IIR
 * filter. All of them filter 512 samples of stereo noise in eight pieces of 64.
 */
#include "benchmarks/support/Limits.h"
#include "dsp/filters/FilterSubTypes.h"
#include "dsp/filters/MultiChannelFilter.h"

using namespace orva;
using namespace orva::bench;

namespace
{
constexpr int blockSize = 512;

juce::AudioBuffer<float> makeNoise()
{
    juce::Random random (1);
    juce::AudioBuffer<float> audio (2, blockSize);

    // Alternates between the channels: i = 5 sets sample 2 of channel 1.
    for (int i = 0; i < 2 * blockSize; ++i)
        audio.setSample (i % 2, i / 2, random.nextFloat() - 0.5f);

    return audio;
}

/** In pieces of 64 samples, as voices are rendered. */
void filterVoice (benchmark::State& state, bool isModulated)
{
    const auto noise = makeNoise();
    auto audio = noise;
    MultiChannelFilter<StaticBiquadSubType> filter;
    filter.setType (0);

    for (auto _ : state)
    {
        // Restores the noise, as the filter overwrites it; otherwise each pass would filter the
        // result of the last.
        audio.makeCopyOf (noise, true);

        for (int start = 0; start < blockSize; start += 64)
        {
            FilterRenderData data { audio, start, 64 };

            // The factor changes with each piece, from 1.0 at the first through 1.01 to 1.07 at
            // start = 448.
            if (isModulated)
                data.frequencyModulation = 1.0 + 0.01 * start / 64;

            filter.processBlock (data);
        }

        benchmark::DoNotOptimize (audio.getReadPointer (0));
    }

    countAudio (state, blockSize, 44100.0);
}

void biquadFixed (benchmark::State& state)          { filterVoice (state, false); }
void biquadModulated (benchmark::State& state)      { filterVoice (state, true); }

void biquadOfJuce (benchmark::State& state)
{
    const auto noise = makeNoise();
    auto audio = noise;
    // An IIRFilter keeps the state of a single channel, so stereo needs two.
    juce::IIRFilter filters[2];

    for (auto& filter : filters)
        filter.setCoefficients (juce::IIRCoefficients::makeLowPass (44100.0, 1000.0));

    for (auto _ : state)
    {
        audio.makeCopyOf (noise, true);

        for (int start = 0; start < blockSize; start += 64)
            for (int c = 0; c < 2; ++c)
                filters[c].processSamples (audio.getWritePointer (c, start), 64);

        benchmark::DoNotOptimize (audio.getReadPointer (0));
    }

    countAudio (state, blockSize, 44100.0);
}

BENCHMARK (biquadFixed);
BENCHMARK (biquadModulated);
BENCHMARK (biquadOfJuce);
const Comparison withJuce ("biquadFixed", "biquadOfJuce", 1.1);
const Comparison modulation ("biquadModulated", "biquadFixed", 2.0);
}
