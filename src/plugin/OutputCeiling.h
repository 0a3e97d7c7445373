#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** Protects ears and loudspeakers: a preset of somebody else may set any gain, and a feedback may grow. No instrument is meant to be
    18 dB louder than full scale. Such a sound is turned down to that, and comes back within a second. All else passes unchanged. */
class OutputCeiling
{
public:
    static constexpr float loudest = 8.0f;

    /** While no block is rendered. */
    void prepare (double sampleRate) noexcept
    {
        gain = 1.0f;
        step = static_cast<float> (1.0 / juce::jmax (1.0, sampleRate));
    }

    /** Audio thread */
    void process (juce::AudioBuffer<float>& audio) noexcept
    {
        if (gain == 1.0f && audio.getMagnitude (0, audio.getNumSamples()) <= loudest)
            return;

        for (int i = 0; i < audio.getNumSamples(); ++i)
        {
            auto peak = 0.0f;

            for (int c = 0; c < audio.getNumChannels(); ++c)
                peak = juce::jmax (peak, std::abs (audio.getSample (c, i)));

            gain = juce::jmin (1.0f, gain + step);

            if (peak * gain > loudest)
                gain = loudest / peak;

            for (int c = 0; c < audio.getNumChannels(); ++c)
                audio.setSample (c, i, audio.getSample (c, i) * gain);
        }
    }

private:
    float gain = 1.0f, step = 0.0f;
};

} // namespace orva
