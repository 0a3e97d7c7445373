#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** The fourth-order crossover: "LP" and "HP" add up to "AP", whose response is flat.

    Two second-order Butterworth filters in a row for each branch; the first one is common to both. In this form it
    stays stable while its frequency moves fast, unlike a recursion over four past samples.
*/
struct LinkwitzRiley
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("linkwitzriley"); return id; }

    static constexpr FilterSubMode modes[] { { "LP", FilterShape::lowPass },
                                             { "HP", FilterShape::highPass },
                                             { "AP", FilterShape::flat } };

    struct Stage
    {
        double band = 0.0, low = 0.0;
    };

    struct State
    {
        Stage common, low, high;
    };

    void update (const FilterSettings& settings) noexcept
    {
        g = std::tan (juce::MathConstants<double>::pi * settings.frequency / settings.sampleRate);
        scale = 1.0 / (1.0 + g * (g + k));
        mode = settings.mode;
    }

    float process (State& s, float x) const noexcept
    {
        const auto common = split (s.common, x);
        const auto low = split (s.low, common.low).low;
        const auto high = split (s.high, common.high).high;

        switch (mode)
        {
            case 0:   return static_cast<float> (low);
            case 1:   return static_cast<float> (high);
            case 2:   return static_cast<float> (low + high);
            default:  return 0.0f;
        }
    }

private:
    struct Bands
    {
        double low, high;
    };

    Bands split (Stage& s, double x) const noexcept
    {
        const auto high = (x - (k + g) * s.band - s.low) * scale;
        const auto band = s.band + g * high;
        const auto low = s.low + g * band;

        s.band = band + g * high;
        s.low = low + g * band;
        return { low, high };
    }

    static constexpr double k = juce::MathConstants<double>::sqrt2;

    double g = 0.0, scale = 1.0;
    int mode = -1;
};

} // namespace orva
