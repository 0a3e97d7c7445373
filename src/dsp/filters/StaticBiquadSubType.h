#pragma once

#include "dsp/filters/OutputMix.h"

namespace orva
{

/** The second-order filters of JUCE's IIRCoefficients. Their state is that of a trapezoidal filter, which follows jumps of
    the frequency where JUCE's own recursion clicks or blows up. */
struct StaticBiquadSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("biquad"); return id; }

    static constexpr auto rootOfTwo = juce::MathConstants<double>::sqrt2;

    static constexpr OutputMix::Mode modes[]
    {
        { "LowPass",    FilterShape::lowPass,   [] (double g, double, double a) { return OutputMix::lowPass (g, rootOfTwo, a); } },
        { "High Pass",  FilterShape::highPass,  [] (double g, double, double a) { return OutputMix::highPass (g, rootOfTwo, a); } },
        { "Low Shelf",  FilterShape::lowShelf,  OutputMix::lowShelf },
        { "High Shelf", FilterShape::highShelf, OutputMix::highShelf },
        { "Peak",       FilterShape::peak,      OutputMix::peak },
        { "Reso Low",   [] (const FilterSettings& s) { return FilterShape::resonantLowPass ({ s.sampleRate, s.frequency, 3.0 * s.q }); },
                        [] (double g, double k, double a) { return OutputMix::lowPass (g, k / 3.0, a); } }
    };

    struct State
    {
        double band = 0.0, low = 0.0;
    };

    /** An unknown mode keeps the filter as it is. */
    void update (const FilterSettings& settings) noexcept
    {
        if (juce::isPositiveAndBelow (settings.mode, std::size (modes)))
            set (modes[settings.mode] (settings));
    }

    float process (State& s, float x) const noexcept
    {
        const auto y = input * x + band * s.band + low * s.low;
        const auto nextBand = (coupling * x - coupling * s.low) + bandDecay * s.band;

        s.low = (lowInput * x + coupling * s.band) + lowDecay * s.low;
        s.band = nextBand;
        return static_cast<float> (y);
    }

    /** Filters two channels, two samples in each step: the state after both follows directly from the one before, so that the
        recursion waits for itself only half as often. Returns the sample that is left, or the end. */
    int processInSteps (State& left, State& right, float* l, float* r, int i, int end) const noexcept;

private:
    void set (const OutputMix& m) noexcept
    {
        const auto a1 = 1.0 / (1.0 + m.g * (m.g + m.k)), a2 = m.g * a1, a3 = m.g * a2;
        const auto bandMix = m.band - m.k * m.high, lowMix = m.low - m.high;

        input = m.high + bandMix * a2 + lowMix * a3;
        band = bandMix * a1 + lowMix * a2;
        low = lowMix * (1.0 - a3) - bandMix * a2;

        coupling = 2.0 * a2;
        bandDecay = 2.0 * a1 - 1.0;
        lowInput = 2.0 * a3;
        lowDecay = 1.0 - lowInput;
    }

    int runSteps (State& left, State& right, float* l, float* r, int i, int end) const noexcept;

    double input = 1.0, band = 0.0, low = 0.0;    // the output's share of each
    double coupling = 0.0, bandDecay = 0.0, lowInput = 0.0, lowDecay = 0.0;
};

} // namespace orva
