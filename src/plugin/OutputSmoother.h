#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** Keeps clicks out of what the host gets when the instrument falls silent at once: it is bypassed or restores a state.
    Everything is called with the processor's callback lock held. */
class OutputSmoother
{
public:
    static constexpr double fadeSeconds = 0.02;

    void prepare (double sampleRate)
    {
        gain.reset (sampleRate, fadeSeconds);
        ending.setSize (0, 0);
    }

    /** Fades in and out, and adds the rest of the ending. */
    void process (juce::AudioBuffer<float>& audio, bool shouldBeSilent) noexcept
    {
        gain.setTargetValue (shouldBeSilent ? 0.0f : 1.0f);
        gain.applyGain (audio, audio.getNumSamples());

        const auto numSamples = juce::jmin (audio.getNumSamples(), ending.getNumSamples() - endingPosition);

        if (numSamples <= 0)
            return;

        for (int i = 0; i < juce::jmin (audio.getNumChannels(), ending.getNumChannels()); ++i)
            audio.addFrom (i, 0, ending, i, endingPosition, numSamples);

        endingPosition += numSamples;
    }

    /** Takes what the instrument would have played next: it fades out over whatever comes instead. */
    void playEnding (juce::AudioBuffer<float>& next) noexcept
    {
        next.applyGainRamp (0, next.getNumSamples(), 1.0f, 0.0f);
        std::swap (ending, next);
        endingPosition = 0;
    }

private:
    juce::SmoothedValue<float> gain { 1.0f };
    juce::AudioBuffer<float> ending;
    int endingPosition = 0;
};

} // namespace orva
