/*
 * Times an instance whose sampler has no map and gets no notes, so the cost is that of rendering
 * empty blocks.
 */
#include "benchmarks/sampler/ProductSamples.h"
#include "benchmarks/support/Limits.h"

namespace orva::bench
{

namespace
{

/** What an instance does in each short block, whatever sounds. */
void silentBlocks (benchmark::State& state)
{
    constexpr auto sampleRate = 44100.0;
    // An iteration is 2048 / 64 = 32 blocks, about 46 ms of audio at 44.1 kHz.
    constexpr int samplesPerIteration = 2048;
    ProductSampler product;
    juce::AudioBuffer<float> audio (2, 64);
    juce::MidiBuffer midi;
    product.instance.prepareForPlayback (sampleRate, audio.getNumSamples());

    for (auto _ : state)
        for (int i = 0; i < samplesPerIteration; i += audio.getNumSamples())
            product.instance.renderBlock (audio, midi);

    countAudio (state, samplesPerIteration, sampleRate);
    atLeast (state, realTime, 1000);
}

BENCHMARK (silentBlocks);

} // namespace

} // namespace orva::bench
