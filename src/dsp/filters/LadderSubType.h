#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** A plain four-pole ladder, 24 dB an octave. */
struct LadderSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("ladder"); return id; }

    static double getResonance (const FilterSettings& settings) noexcept    { return juce::jlimit (0.3, 4.0, settings.q * 0.5); }

    static constexpr FilterSubMode modes[] { { "LP24", [] (const FilterSettings& s) { return FilterShape::fourPoles (s, s.frequency, getResonance (s)); } } };

    struct State
    {
        float poles[4] {};
    };

    void update (const FilterSettings& settings) noexcept
    {
        cutoff = static_cast<float> (juce::jlimit (0.0, 0.8, juce::MathConstants<double>::twoPi * settings.frequency / settings.sampleRate));
        resonance = static_cast<float> (getResonance (settings));
    }

    float process (State& s, float x) const noexcept
    {
        x -= resonance * s.poles[3];

        for (auto& pole : s.poles)
            x = pole += cutoff * (x - pole);

        return 2.0f * x;
    }

    float cutoff = 0.0f, resonance = 0.3f;
};

} // namespace orva
