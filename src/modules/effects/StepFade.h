#pragma once

#include "base/data/FloatSanitizers.h"
#include "base/threads/Relaxed.h"
#include "core/effects/RoutableProcessor.h"

namespace orva
{

/** Where a signal goes on with another sound than it was, it begins with a step, which fades out. */
class StepFade
{
public:
    /** Before a block, and not while one is processed. */
    void jump() noexcept        { hasJumped = true; }

    /** Any thread: the next block follows nothing. */
    void forget() noexcept      { isHeard = false; }

    void process (juce::AudioBuffer<float>& buffer, double sampleRate) noexcept
    {
        const auto begins = std::exchange (hasJumped, false) && isHeard;
        const auto factor = static_cast<float> (std::exp (-1.0 / (0.005 * sampleRate)));
        const auto numSamples = buffer.getNumSamples();

        for (int c = 0; c < juce::jmin (buffer.getNumChannels(), RoutableProcessor::maxChannels); ++c)
        {
            auto* samples = buffer.getWritePointer (c);
            auto& [next, step] = channels[static_cast<size_t> (c)];
            step = begins ? FloatSanitizers::sanitizeValue (next - samples[0]) : isHeard ? step : 0.0f;      // infinity would never fade

            for (int i = 0; i < numSamples && std::abs (step) > 1.0e-5f; ++i, step *= factor)
                samples[i] += step;

            const auto last = samples[numSamples - 1];
            next = numSamples > 1 ? 2.0f * last - samples[numSamples - 2] : last;
        }

        isHeard = true;
    }

private:
    struct Channel { float next = 0.0f, step = 0.0f; };       // next: if the last block went straight on

    std::array<Channel, RoutableProcessor::maxChannels> channels;
    bool hasJumped = false;
    Relaxed<bool> isHeard { false };
};

} // namespace orva
