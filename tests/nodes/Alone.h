#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

#include <doctest/doctest.h>

namespace scriptnode::test
{

using Sound = juce::AudioBuffer<float>;

/** An algorithm without a graph.

        Alone<core::gain_impl<1>> gain;
        gain->setGain (-6.0);
        const auto sound = gain.process (createConstant (2, 512, 1.0f)); */
template <typename Algorithm>
struct Alone
{
    explicit Alone (int numChannels = 2) : channels (numChannels)    { prepare (44100.0); }

    void prepare (double sampleRate)        { algorithm->prepare ({ channels, 65536, sampleRate, &threads.voiceIndex }); }

    Algorithm* operator->() noexcept        { return algorithm.get(); }

    Sound process (Sound sound, bool* shouldReset = nullptr)
    {
        ProcessData block { const_cast<float**> (sound.getArrayOfWritePointers()), sound.getNumChannels(), sound.getNumSamples() };
        algorithm->process (block);

        if (shouldReset != nullptr)
            *shouldReset = block.shouldReset.value_or (false);

        return sound;
    }

    NetworkThreads threads { Algorithm::isPolyphonic };
    std::unique_ptr<Algorithm> algorithm = std::make_unique<Algorithm>();    // some are too large for the stack
    const int channels;
};

inline Sound createConstant (int numChannels, int numSamples, float value)
{
    Sound sound (numChannels, numSamples);

    for (int c = 0; c < numChannels; ++c)
        juce::FloatVectorOperations::fill (sound.getWritePointer (c), value, numSamples);

    return sound;
}

/** In the first channel. */
inline int countRisingZeros (const Sound& sound)
{
    auto count = 0;

    for (int i = 1; i < sound.getNumSamples(); ++i)
        count += sound.getSample (0, i - 1) <= 0.0f && sound.getSample (0, i) > 0.0f;

    return count;
}

} // namespace scriptnode::test
