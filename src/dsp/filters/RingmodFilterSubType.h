#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** Multiplies with a sine of the filter's frequency; q is the mix. All channels share the oscillator. */
struct RingmodFilterSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("ring_mod"); return id; }

    static constexpr FilterSubMode modes[] { { "RingMod", FilterShape::flat } };

    struct State {};

    void update (const FilterSettings& settings) noexcept
    {
        increment = juce::MathConstants<double>::twoPi * settings.frequency / settings.sampleRate;
        mix = static_cast<float> (juce::jlimit (0.0, 1.0, (settings.q - 0.3) / 9.599999));
    }

    void clear() noexcept { phase = 0.0; }

    void nextFrame() noexcept
    {
        factor = static_cast<float> (std::sin (phase)) * mix + (1.0f - mix);
        phase += increment;

        if (phase >= juce::MathConstants<double>::twoPi)
            phase -= juce::MathConstants<double>::twoPi;
    }

    float process (State&, float x) const noexcept { return x * factor; }

    double phase = 0.0, increment = 0.0;
    float mix = 0.0f, factor = 1.0f;
};

} // namespace orva
