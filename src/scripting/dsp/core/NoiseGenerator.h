/*
 * Draws one random value per sample, scales it by a smoothed gain and gives it to the output. With
 * more than two channels only the first is written, and its input is replaced.
 */
#pragma once

#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "noise": adds the same white noise to both channels; a single one it replaces. */
class NoiseGenerator : public CoreModule
{
public:
    NoiseGenerator() : CoreModule (names)
    {
        // The ramp length comes first, since a new target without one is taken at once. The gain
        // then rises from 0 to 1 in 881 samples.
        gain.reset (881);
        gain.setTargetValue (1.0f);
    }

    // JUCE's reset also jumps to the target, ending any ramp. Later changes take 0.2 s, 8820
    // samples at 44.1 kHz.
    void prepareToPlay (double sampleRate, int) override    { gain.reset (sampleRate, 0.2f); }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        for (int i = 0; i < numSamples && numChannels > 0; ++i)
        {
            const auto noise = (random.nextFloat() * 2.0f - 1.0f) * gain.getNextValue();

            if (numChannels == 2)
            {
                data[0][i] += noise;
                data[1][i] += noise;
            }
            else
            {
                data[0][i] = noise;
            }
        }
    }

    float getParameter (int) const override                 { return gain.getTargetValue(); }
    void setParameter (int, float newValue) override        { gain.setTargetValue (newValue); }

private:
    static constexpr const char* names[] { "Gain" };

    juce::Random random;
    juce::SmoothedValue<float> gain;
};

} // namespace orva::ScriptingDsp
