#pragma once

#include <atomic>
#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** Keeps clicks out of what the host gets when the instrument falls silent at once: it is bypassed or restores a state. */
class OutputSmoother
{
public:
    static constexpr double fadeSeconds = 0.02;

    /** While no block is rendered. */
    void prepare (double sampleRate)
    {
        gain.reset (sampleRate, fadeSeconds);
        ending.setSize (0, 0);
    }

    /** Audio thread: fades in and out, and adds the rest of the ending. */
    void process (juce::AudioBuffer<float>& audio, bool isBypassed) noexcept
    {
        const auto target = isBypassed || isFadingOut ? 0.0f : 1.0f;

        if (startsAnew.exchange (false))
            gain.setCurrentAndTargetValue (target);

        gain.setTargetValue (target);
        gain.applyGain (audio, audio.getNumSamples());
        silent = gain.getCurrentValue() == 0.0f;
        addEnding (audio);
    }

    /** Any thread: the next blocks fade out, and stay silent until the new start. */
    void fadeOut() noexcept             { isFadingOut = true; }
    bool isSilent() const noexcept      { return silent; }

    /** Any thread: what comes now begins in silence by itself. */
    void startAnew() noexcept
    {
        startsAnew = true;
        isFadingOut = false;
    }

    /** While no block is rendered: adds this to whatever comes next. */
    void playEnding (juce::AudioBuffer<float>& faded) noexcept
    {
        addEnding (faded);
        std::swap (ending, faded);
        endingPosition = 0;
    }

private:
    void addEnding (juce::AudioBuffer<float>& audio) noexcept
    {
        const auto numSamples = juce::jmin (audio.getNumSamples(), ending.getNumSamples() - endingPosition);

        if (numSamples <= 0)
            return;

        for (int i = 0; i < juce::jmin (audio.getNumChannels(), ending.getNumChannels()); ++i)
            audio.addFrom (i, 0, ending, i, endingPosition, numSamples);

        endingPosition += numSamples;
    }

    std::atomic<bool> isFadingOut { false }, startsAnew { true }, silent { false };
    juce::SmoothedValue<float> gain { 1.0f };
    juce::AudioBuffer<float> ending;
    int endingPosition = 0;
};

} // namespace orva
