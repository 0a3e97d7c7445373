#pragma once

#include "core/effects/RoutableProcessor.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <array>

namespace orva
{

/** Softens the end of voices that are cut off for new notes: the level of their last sample fades out within milliseconds,
    where the sound would jump to zero and click. */
class StolenVoiceFade
{
public:
    void prepare (double sampleRate) noexcept
    {
        constexpr auto timeConstant = 0.002;
        factor = static_cast<float> (std::exp (-1.0 / (timeConstant * sampleRate)));
        clear();
    }

    void clear() noexcept
    {
        levels = {};
        isFading = false;
    }

    void add (const juce::AudioBuffer<float>& voice, int lastSample) noexcept
    {
        for (int i = juce::jmin (voice.getNumChannels(), static_cast<int> (levels.size())); --i >= 0;)
            levels[static_cast<size_t> (i)] += voice.getSample (i, lastSample);

        isFading = true;
    }

    void addTo (juce::AudioBuffer<float>& output, int startSample, int numSamples) noexcept
    {
        if (! isFading)
            return;

        constexpr auto inaudible = 1.0e-6f;
        isFading = false;

        for (int i = juce::jmin (output.getNumChannels(), static_cast<int> (levels.size())); --i >= 0;)
        {
            auto* const samples = output.getWritePointer (i, startSample);
            auto& level = levels[static_cast<size_t> (i)];

            for (int n = 0; n < numSamples; ++n)
                samples[n] += level *= factor;

            if (std::abs (level) < inaudible)
                level = 0.0f;

            isFading = isFading || level != 0.0f;
        }
    }

private:
    std::array<float, RoutableProcessor::maxChannels> levels {};
    float factor = 0.0f;
    bool isFading = false;
};

} // namespace orva
