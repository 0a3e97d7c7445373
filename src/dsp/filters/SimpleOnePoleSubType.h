#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** 6 dB an octave. */
struct SimpleOnePoleSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("one_pole"); return id; }

    static double getDecay (const FilterSettings& s) noexcept    { return std::exp (-juce::MathConstants<double>::twoPi * s.frequency / s.sampleRate); }

    static constexpr FilterSubMode modes[] { { "LP", [] (const FilterSettings& s) { return juce::IIRCoefficients (1.0 - getDecay (s), 0.0, 0.0, 1.0, -getDecay (s), 0.0); } },
                                             { "HP", [] (const FilterSettings& s) { return juce::IIRCoefficients (getDecay (s), -getDecay (s), 0.0, 1.0, -getDecay (s), 0.0); } } };

    using State = float;

    void update (const FilterSettings& settings) noexcept
    {
        b1 = -static_cast<float> (getDecay (settings));
        a0 = 1.0f + b1;
        mode = settings.mode;
    }

    float process (State& last, float x) const noexcept
    {
        if (mode != 0 && mode != 1)
            return x;

        last = a0 * x - b1 * last;
        return mode == 0 ? last : x - last;
    }

    float a0 = 1.0f, b1 = 0.0f;
    int mode = -1;
};

} // namespace orva
