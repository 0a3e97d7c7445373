#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** The second-order filters of JUCE's IIRCoefficients, with its recursion. */
struct StaticBiquadSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("biquad"); return id; }

    static constexpr FilterSubMode modes[] { { "LowPass", FilterShape::lowPass },
                                             { "High Pass", FilterShape::highPass },
                                             { "Low Shelf", FilterShape::lowShelf },
                                             { "High Shelf", FilterShape::highShelf },
                                             { "Peak", FilterShape::peak },
                                             { "Reso Low", FilterShape::resonantLowPass } };

    struct State
    {
        float s1 = 0.0f, s2 = 0.0f;
    };

    /** An unknown mode keeps the filter as it is. */
    void update (const FilterSettings& settings) noexcept
    {
        if (! juce::isPositiveAndBelow (settings.mode, std::size (modes)))
            return;

        const auto shape = modes[settings.mode].shape;
        auto sounding = settings;

        if (shape == FilterShape::highPass)
            sounding.q = 1.0 / juce::MathConstants<double>::sqrt2;
        else if (shape == FilterShape::resonantLowPass)
            sounding.q *= 3.0;

        const auto made = makeShape (shape, sounding);
        std::copy_n (made.coefficients, 5, c);
    }

    float process (State& s, float x) const noexcept
    {
        const auto y = c[0] * x + s.s1;
        s.s1 = c[1] * x - c[3] * y + s.s2;
        s.s2 = c[2] * x - c[4] * y;
        return y;
    }

    float c[5] { 1.0f, 0.0f, 0.0f, 0.0f, 0.0f }; // b0, b1, b2, a1, a2
};

} // namespace orva
