/*
 * Compares orva's convolution with the uniform and the non-uniform one of JUCE. All three get the
 * same noise and the same decaying impulse, built before the loop from a fixed seed, and process
 * blocks of 64 samples in stereo. countAudio() receives the block size and the sample rate, which
 * relate the time to the length of the audio.
 */
#include "benchmarks/support/Limits.h"
#include "dsp/convolution/Convolution.h"

#include <juce_dsp/juce_dsp.h>

using namespace orva;
using namespace orva::bench;

// A reverb of two seconds in stereo, in blocks of 64 samples.

namespace
{
constexpr int blockSize = 64;
constexpr double sampleRate = 44100.0;

juce::AudioBuffer<float> makeNoise (int numSamples)
{
    juce::Random random (1);
    juce::AudioBuffer<float> audio (2, numSamples);

    for (int c = 0; c < 2; ++c)
        for (int i = 0; i < numSamples; ++i)
            audio.setSample (c, i, random.nextFloat() - 0.5f);

    return audio;
}

juce::AudioBuffer<float> makeImpulse()
{
    auto impulse = makeNoise (static_cast<int> (2.0 * sampleRate));
    // Fades the 88200 samples in a straight line from a gain of 0.1 to 0.001.
    impulse.applyGainRamp (0, impulse.getNumSamples(), 0.1f, 0.001f);
    return impulse;
}

void convolution (benchmark::State& state)
{
    const auto input = makeNoise (blockSize);
    juce::AudioBuffer<float> output (2, blockSize);
    Convolution convolution;
    convolution.prepare (sampleRate);
    convolution.setImpulse (makeImpulse(), { 2, blockSize });

    for (auto _ : state)
    {
        // process() works in place, so the block is filled anew instead of convolving its own
        // output again.
        output.makeCopyOf (input, true);
        convolution.process (output.getArrayOfWritePointers(), 2, blockSize);
    }

    countAudio (state, blockSize, sampleRate);
}

// Passes its arguments on to the constructor: none for the default engine, or a NonUniform head
// size. The local alias hides orva's Convolution.
template <class... Arguments>
void convolveWithJuce (benchmark::State& state, Arguments... arguments)
{
    using Convolution = juce::dsp::Convolution;

    const auto input = makeNoise (blockSize);
    juce::AudioBuffer<float> output (2, blockSize);
    Convolution convolution (arguments...);
    convolution.loadImpulseResponse (makeImpulse(), sampleRate, Convolution::Stereo::yes, Convolution::Trim::no, Convolution::Normalise::no);
    convolution.prepare ({ sampleRate, blockSize, 2 });

    // JUCE loads impulses on a background thread. If the 88200 samples are not there yet, the run
    // ends with an error and the loop is not entered.
    if (convolution.getCurrentIRSize() < 2 * static_cast<int> (sampleRate))
        state.SkipWithError ("JUCE has no impulse yet");

    for (auto _ : state)
    {
        juce::dsp::AudioBlock<const float> inputBlock (input);
        juce::dsp::AudioBlock<float> outputBlock (output);
        convolution.process (juce::dsp::ProcessContextNonReplacing<float> (inputBlock, outputBlock));
    }

    countAudio (state, blockSize, sampleRate);
}

void convolutionOfJuce (benchmark::State& state)              { convolveWithJuce (state); }
void nonUniformConvolutionOfJuce (benchmark::State& state)    { convolveWithJuce (state, juce::dsp::Convolution::NonUniform { 2048 }); }

BENCHMARK (convolution);
BENCHMARK (convolutionOfJuce);
BENCHMARK (nonUniformConvolutionOfJuce);
const Comparison withJuce ("convolution", "convolutionOfJuce", 1.0);
const Comparison withNonUniform ("convolution", "nonUniformConvolutionOfJuce", 0.6);
} // namespace
