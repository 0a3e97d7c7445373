#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Silences a tone above half the sample rate: another one, that nobody has played, would be heard in its place. The level moves slowly,
    so that a glide or a turned knob doesn't click. */
class AliasGuard
{
public:
    /** The next tone has its level from its first sample on. */
    void reset() noexcept    { level = -1.0f; }

    /** By the periods that a sample takes. */
    static float getLevel (double increment) noexcept
    {
        constexpr auto highest = 0.5, fadeRange = 0.025;
        return static_cast<float> (juce::jlimit (0.0, 1.0, (highest - std::abs (increment)) / fadeRange));
    }

    /** For tones that the guard leaves as they are. */
    bool isOpen (float wantedLevel) noexcept
    {
        if (level < 0.0f)
            level = wantedLevel;

        return level == 1.0f && wantedLevel == 1.0f;
    }

    /** Goes on by one sample. */
    float next (float wantedLevel) noexcept
    {
        constexpr auto largestStep = 1.0f / 256.0f;
        level = level < 0.0f ? wantedLevel : level + juce::jlimit (-largestStep, largestStep, wantedLevel - level);
        return level;
    }

    /** For a block in which the pitch moves: `getIncrement (i)` tells that of a sample, and the highest of them is known. */
    template <typename Function>
    void process (float* samples, int numSamples, double highestIncrement, Function&& getIncrement) noexcept
    {
        if (isOpen (getLevel (highestIncrement)))
            return;

        for (int i = 0; i < numSamples; ++i)
            samples[i] *= next (getLevel (getIncrement (i)));
    }

private:
    float level = -1.0f;    // none yet
};

} // namespace orva
