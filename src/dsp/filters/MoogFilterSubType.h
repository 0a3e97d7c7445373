#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** A four-pole ladder with a warm resonance. All modes render the same. */
struct MoogFilterSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("moog"); return id; }

    static constexpr FilterSubMode modes[] { { "One Pole", FilterShape::resonantLowPass },
                                             { "Two Poles", FilterShape::resonantLowPass },
                                             { "Four Poles", FilterShape::resonantLowPass } };

    struct State
    {
        double in[4] {}, out[4] {};
    };

    void update (const FilterSettings& settings) noexcept
    {
        const auto cutoff = 1.16 * settings.frequency / (settings.sampleRate * 0.5);

        poleGain = 0.769231 * cutoff;
        damping = 1.0 - cutoff;
        feedback = std::min (4.0, settings.q * 0.5) * (1.0 - 0.15 * cutoff * cutoff);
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
