/*
 * Sums six sines at whole multiples of one angle and writes them over the first channel, replacing
 * the input; with two channels the second gets a copy. setParameter only stores a target, and
 * processBlock moves each level towards it sample by sample. reset() clears levels and angle but
 * keeps the targets, so the tone fades in again.
 */
#pragma once

#include <array>
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "additive_synth": six harmonics of one fixed tone, whose levels follow the parameters. */
class AdditiveSynthesiser : public CoreModule
{
public:
    AdditiveSynthesiser() : CoreModule (numHarmonics) {}

    void prepareToPlay (double, int) override {}

    void reset() noexcept override
    {
        levels = {};
        angle = 0.0;
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        if (numChannels < 1)
            return;

        for (int i = 0; i < numSamples; ++i)
        {
            auto sum = 0.0f;

            for (size_t k = 0; k < numHarmonics; ++k)
            {
                // A one-pole smoother that avoids clicks: after 1000 samples about 63 % of a jump
                // is done.
                levels[k] = levels[k] * 0.999f + targets[k] * 0.001f;
                sum += levels[k] * static_cast<float> (std::sin (static_cast<double> (k + 1) * angle));
            }

            data[0][i] = sum;
            // A fixed step per sample, about 210 Hz at 44.1 kHz. The wrap is seamless because each
            // harmonic is a whole multiple of the angle.
            angle = std::fmod (angle + 0.03, juce::MathConstants<double>::twoPi);
        }

        if (numChannels == 2)
            std::copy_n (data[0], numSamples, data[1]);
    }

    float getParameter (int index) const override
    {
        return juce::isPositiveAndBelow (index, numHarmonics) ? targets[static_cast<size_t> (index)] : 0.0f;
    }

    void setParameter (int index, float newValue) override
    {
        if (juce::isPositiveAndBelow (index, numHarmonics))
            targets[static_cast<size_t> (index)] = newValue;
    }

private:
    static constexpr int numHarmonics = 6;

    std::array<float, numHarmonics> targets {}, levels {};
    double angle = 0.0;
};

} // namespace orva::ScriptingDsp
