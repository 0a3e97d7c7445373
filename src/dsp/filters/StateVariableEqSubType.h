#pragma once

#include "dsp/filters/OutputMix.h"

namespace orva
{

/** An equaliser band whose coefficients glide with every sample. */
struct StateVariableEqSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("svf_eq"); return id; }

    static constexpr OutputMix::Mode modes[]
    {
        { "LowPass",   FilterShape::resonantLowPass,  OutputMix::lowPass },
        { "HighPass",  FilterShape::resonantHighPass, OutputMix::highPass },
        { "LowShelf",  FilterShape::lowShelf,         OutputMix::lowShelf },
        { "HighShelf", FilterShape::highShelf,        OutputMix::highShelf },
        { "Peak",      FilterShape::peak,             OutputMix::peak }
    };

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
        if (! juce::isPositiveAndBelow (settings.mode, std::size (modes)))
            return;

        const auto m = modes[settings.mode] (settings);
        const auto a1 = 1.0 / (1.0 + m.g * (m.g + m.k));
        target = { m.high, m.band - m.k * m.high, m.low - m.high, a1, m.g * a1, m.g * m.g * a1 };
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
