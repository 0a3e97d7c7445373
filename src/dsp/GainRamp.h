#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** A level that moves without a click: it reaches a new value within 20 ms, however short the blocks are.

        ramp.setTarget (gain);
        ramp.addTo (output, 0, voices, 0, numSamples);
        ramp.advance (numSamples); */
class GainRamp
{
public:
    /** The next target is taken at once. */
    void prepare (double sampleRate) noexcept
    {
        length = juce::jmax (1, juce::roundToInt (sampleRate * 0.02));
        current = target = -1.0f;
        numLeft = 0;
    }

    void jumpTo (float level) noexcept
    {
        current = target = level;
        numLeft = 0;
    }

    bool isSilent() const noexcept      { return current == 0.0f && target == 0.0f; }

    void setTarget (float newTarget) noexcept
    {
        if (newTarget == target)
            return;

        if (target < 0.0f)
            current = newTarget;
        else
            numLeft = length;

        target = newTarget;
    }

    /** Several channels may follow the same level. */
    void addTo (juce::AudioBuffer<float>& output, int outputChannel, const juce::AudioBuffer<float>& input, int inputChannel, int numSamples) const
    {
        const auto numRamping = juce::jmin (numLeft, numSamples);
        output.addFromWithRamp (outputChannel, 0, input.getReadPointer (inputChannel), numRamping, current, getValueAfter (numRamping));

        if (numRamping < numSamples)
            output.addFrom (outputChannel, numRamping, input.getReadPointer (inputChannel, numRamping), numSamples - numRamping, target);
    }

    void advance (int numSamples) noexcept
    {
        const auto numRamping = juce::jmin (numLeft, numSamples);
        current = getValueAfter (numRamping);
        numLeft -= numRamping;
    }

private:
    float getValueAfter (int numSamples) const noexcept
    {
        return numSamples >= numLeft ? target : current + (target - current) * static_cast<float> (numSamples) / static_cast<float> (numLeft);
    }

    int length = 1, numLeft = 0;
    float current = -1.0f, target = -1.0f;      // below 0 before the first target
};

} // namespace orva
