#pragma once

#include "codec/OrvaLosslessAudioFormatWriter.h"

namespace olac::test
{

/** Loud, quiet, silent and noisy stretches, so that every packer and every scaling is used. */
inline juce::AudioBuffer<float> makeSignal (int numChannels, int numSamples, int seed = 1)
{
    juce::AudioBuffer<float> signal (numChannels, numSamples);
    juce::Random random (seed);

    for (int channel = 0; channel < numChannels; ++channel)
    {
        float level = 0.0f, noise = 0.0f, frequency = 0.0f;

        for (int i = 0; i < numSamples; ++i)
        {
            if (i % 1500 == 0)
            {
                level = std::pow (10.0f, -4.5f * random.nextFloat()) * (random.nextInt (8) != 0 ? 1.0f : 0.0f);
                noise = random.nextInt (3) == 0 ? random.nextFloat() : 0.001f * random.nextFloat();
                frequency = 0.2f * random.nextFloat() * random.nextFloat();
            }

            signal.setSample (channel, i, level * ((1.0f - noise) * std::sin (frequency * (float) i) + noise * (2.0f * random.nextFloat() - 1.0f)));
        }
    }

    return signal;
}

/** Needs all 16 bits, and no line through it fits. */
inline juce::AudioBuffer<float> makeNoise (int numSamples)
{
    juce::AudioBuffer<float> noise (1, numSamples);
    juce::Random random (2);

    for (int i = 0; i < numSamples; ++i)
        noise.setSample (0, i, 2.0f * random.nextFloat() - 1.0f);

    return noise;
}

/** Encodes a signal, handing it to the writer in pieces of the given length. */
inline juce::MemoryBlock encode (const juce::AudioBuffer<float>& signal, EncoderOptions options = {},
                                 int samplesPerWrite = std::numeric_limits<int>::max(), double sampleRate = 44100.0)
{
    juce::MemoryBlock file;

    {
        OrvaLosslessAudioFormatWriter writer (new juce::MemoryOutputStream (file, false), sampleRate, signal.getNumChannels());
        writer.options = options;

        for (int i = 0; i < signal.getNumSamples(); i += samplesPerWrite)
        {
            samplesPerWrite = std::min (samplesPerWrite, signal.getNumSamples() - i);
            writer.writeFromAudioSampleBuffer (signal, i, samplesPerWrite);
        }
    }

    return file;
}

} // namespace olac::test
