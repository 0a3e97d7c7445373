/*
 * Runs a first-order allpass with one remembered value per channel. setParameter sets the target
 * of a smoothed coefficient, processBlock takes one value from it for the whole block, and
 * filter() applies that value in place. Only mono and stereo are processed; other channel counts
 * pass unchanged.
 */
#pragma once

#include <array>
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "allpass": shifts the phase of each channel. Its coefficients move once in a block. */
class Allpass : public CoreModule
{
public:
    enum Parameter { DelayLeft = 0, DelayRight, SmoothingTime };

    Allpass() : CoreModule (names) {}

    void prepareToPlay (double sampleRate, int samplesPerBlock) override
    {
        // The smoother is stepped once per block, so its rate is blocks per second: 44100 / 512
        // gives about 86, and 0.3 s become 25 steps. jmax prevents a division by zero.
        for (auto& coefficient : coefficients)
            coefficient.reset (sampleRate / juce::jmax (1, samplesPerBlock), 0.3);
    }

    void reset() noexcept override      { states = {}; }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        if (numChannels == 2)
        {
            for (size_t i = 0; i < 2; ++i)
                filter (i, data[i], numSamples, coefficients[i].getNextValue());
        }
        else if (numChannels == 1)
        {
            // Mono takes the target at once, without the ramp.
            filter (0, data[0], numSamples, coefficients[0].getTargetValue());
        }
    }

    float getParameter (int index) const override
    {
        return juce::isPositiveAndBelow (index, 2) ? coefficients[static_cast<size_t> (index)].getTargetValue() : -1.0f;
    }

    void setParameter (int index, float newValue) override
    {
        if (juce::isPositiveAndBelow (index, 2))
            coefficients[static_cast<size_t> (index)].setTargetValue (newValue);
    }

private:
    static constexpr const char* names[] { "DelayLeft", "DelayRight", "SmoothingTime" };

    void filter (size_t channel, float* samples, int numSamples, float coefficient) noexcept
    {
        // The coefficient is also the feedback, so it has to stay below 1 for the state to die
        // away.
        const auto a = juce::jmin (coefficient, 0.999f);
        auto& state = states[channel];

        for (int i = 0; i < numSamples; ++i)
        {
            // With a = 0.5 the input 1, 0, 0 gives -0.5, 0.75, 0.375: the level of each frequency
            // is kept, only its phase moves.
            const auto output = state - a * samples[i];
            state = a * output + samples[i];
            samples[i] = output;
        }

        // A state that is infinite or NaN would feed itself for good, so it is dropped before the
        // next block.
        if (! std::isfinite (state))
            state = 0.0f;
    }

    std::array<juce::SmoothedValue<float>, 2> coefficients;
    std::array<float, 2> states {};
};

} // namespace orva::ScriptingDsp
