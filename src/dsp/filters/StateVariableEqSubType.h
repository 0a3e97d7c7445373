#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** An equaliser band whose coefficients glide with every sample. */
struct StateVariableEqSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("svf_eq"); return id; }

    static constexpr FilterSubMode modes[] { { "LowPass", FilterShape::resonantLowPass },
                                             { "HighPass", FilterShape::resonantHighPass },
                                             { "LowShelf", FilterShape::lowShelf },
                                             { "HighShelf", FilterShape::highShelf },
                                             { "Peak", FilterShape::peak } };

    struct State
    {
        double ic1 = 0.0, ic2 = 0.0;
    };

    struct Coefficients
    {
        double m0 = 1.0, m1 = 0.0, m2 = 0.0, a1 = 0.0, a2 = 0.0, a3 = 0.0;
    };

    void update (const FilterSettings& settings) noexcept
    {
        const auto a = std::pow (10.0, juce::Decibels::gainToDecibels (settings.gain, -100.0) / 40.0);
        auto g = std::tan (juce::MathConstants<double>::pi * settings.frequency / settings.sampleRate);
        auto k = 1.0 / settings.q;

        switch (settings.mode)
        {
            case 0:  target = { 0.0, 0.0, 1.0 }; break;
            case 1:  target = { 1.0, -k, -1.0 }; break;
            case 2:  target = { 1.0, k * (a - 1.0), a * a - 1.0 }; g /= std::sqrt (a); break;
            case 3:  target = { a * a, k * (1.0 - a) * a, 1.0 - a * a }; g *= std::sqrt (a); break;
            case 4:  k /= a; target = { 1.0, k * (a * a - 1.0), 0.0 }; break;
            default: break;
        }

        target.a1 = 1.0 / (1.0 + g * (g + k));
        target.a2 = g * target.a1;
        target.a3 = g * target.a2;
    }

    void nextFrame() noexcept
    {
        for (auto value : { &Coefficients::m0, &Coefficients::m1, &Coefficients::m2, &Coefficients::a1, &Coefficients::a2, &Coefficients::a3 })
            current.*value = 0.99 * current.*value + 0.01 * target.*value;
    }

    void endGlide() noexcept    { current = target; }

    float process (State& s, float x) const noexcept
    {
        const auto difference = x - s.ic2;
        const auto band = current.a1 * s.ic1 + current.a2 * difference;
        const auto low = s.ic2 + current.a2 * s.ic1 + current.a3 * difference;

        s.ic1 = 2.0 * band - s.ic1;
        s.ic2 = 2.0 * low - s.ic2;
        return static_cast<float> (current.m0 * x + current.m1 * band + current.m2 * low);
    }

    Coefficients target, current; ///< a new filter passes its input and glides from there
};

} // namespace orva
