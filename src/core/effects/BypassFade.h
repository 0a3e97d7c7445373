#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include "core/modulation/RangeRamp.h"

namespace orva
{

/** Lets a voice or monophonic effect come and go without a click, by a crossfade with what it was given. Audio thread. */
class BypassFade
{
public:
    /** The next range is heard as the bypass says, without a fade. */
    void skip (bool isBypassed) noexcept    { ramp.jumpTo (isBypassed ? 0.0f : 1.0f); }

    /** Once for each range, before its voices. */
    void startRange (bool isBypassed, int startSample, int numSamples, double sampleRate) noexcept
    {
        ramp.startRange (isBypassed ? 0.0f : 1.0f, startSample, numSamples, static_cast<int> (0.02 * sampleRate));
    }

    bool isHeard() const noexcept           { return ramp.isMoving() || ramp.getEndValue() > 0.0f; }

    /** Calls the function, which processes the range in place. The other buffer is for the sound without it. */
    template <typename Process>
    void render (juce::AudioBuffer<float>& buffer, int startSample, int numSamples, juce::AudioBuffer<float>& dry, Process&& process) const
    {
        if (! ramp.isMoving() || startSample + numSamples > dry.getNumSamples())
            return process();

        const auto numChannels = juce::jmin (buffer.getNumChannels(), dry.getNumChannels());

        for (int c = 0; c < numChannels; ++c)
            dry.copyFrom (c, startSample, buffer, c, startSample, numSamples);

        process();

        for (int c = 0; c < numChannels; ++c)
        {
            auto* wetSamples = buffer.getWritePointer (c);
            const auto* drySamples = dry.getReadPointer (c);

            for (int i = startSample; i < startSample + numSamples; ++i)
                wetSamples[i] = drySamples[i] + ramp.getValueAt (i) * (wetSamples[i] - drySamples[i]);
        }
    }

private:
    RangeRamp ramp { 1.0f };
};

} // namespace orva
