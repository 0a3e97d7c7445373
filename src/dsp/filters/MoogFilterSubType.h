#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** A four-pole ladder with a warm resonance. All modes render the same. */
struct MoogFilterSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("moog"); return id; }

    static double getCutoff (const FilterSettings& s) noexcept      { return 1.16 * s.frequency / (s.sampleRate * 0.5); }
    static double getFeedback (const FilterSettings& s) noexcept    { return std::min (4.0, s.q * 0.5) * (1.0 - 0.15 * getCutoff (s) * getCutoff (s)); }

    static juce::IIRCoefficients getShape (const FilterSettings& s)    { return FilterShape::fourPoles (s, 0.37 * s.frequency, getFeedback (s)); }

    static constexpr FilterSubMode modes[] { { "One Pole", getShape }, { "Two Poles", getShape }, { "Four Poles", getShape } };

    struct State
    {
        double in[4] {}, out[4] {};
    };

    /** At 0.37 times the frequency, and above 10 kHz at half of it, each pole is 45 degrees late. All four are then against their input, with a quarter
        of its level: fed back 4 times, it whistles. High cutoffs need a little less. */
    void update (const FilterSettings& settings) noexcept
    {
        const auto cutoff = getCutoff (settings);

        poleGain = 0.769231 * cutoff;       // 1 / 1.3, for the 0.3 that a pole takes of its last input
        damping = 1.0 - cutoff;
        feedback = getFeedback (settings);
    }

    float process (State& s, float input) const noexcept
    {
        auto x = input - s.out[3] * feedback;

        for (int i = 0; i < 4; ++i)
        {
            // Each pole keeps the level, so that none holds too much when the frequency falls.
            s.out[i] = damping * s.out[i] + poleGain * (x + 0.3 * s.in[i]);
            s.in[i] = x;
            x = s.out[i];
        }

        return static_cast<float> (2.0 * x);
    }

    double poleGain = 0.0, damping = 0.0, feedback = 0.0;
};

} // namespace orva
