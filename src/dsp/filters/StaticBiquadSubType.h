#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** The second-order filters of JUCE's IIRCoefficients. Their state is that of a trapezoidal filter, which follows jumps of
    the frequency where JUCE's own recursion clicks or blows up. */
struct StaticBiquadSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("biquad"); return id; }

    static constexpr FilterSubMode modes[] { { "LowPass", FilterShape::lowPass },
                                             { "High Pass", FilterShape::highPass },
                                             { "Low Shelf", FilterShape::lowShelf },
                                             { "High Shelf", FilterShape::highShelf },
                                             { "Peak", FilterShape::peak },
                                             { "Reso Low", [] (const FilterSettings& s) { return FilterShape::resonantLowPass ({ s.sampleRate, s.frequency, 3.0 * s.q }); } } };

    struct State
    {
        double band = 0.0, low = 0.0;
    };

    /** An unknown mode keeps the filter as it is. */
    void update (const FilterSettings& settings) noexcept
    {
        const auto a = std::sqrt (std::max (1.0e-5, settings.gain));
        const auto g = std::tan (juce::MathConstants<double>::pi * settings.frequency / settings.sampleRate);
        const auto k = 1.0 / settings.q;

        switch (settings.mode)
        {
            case 0:  return set (g, juce::MathConstants<double>::sqrt2, 0.0, 0.0, 1.0);
            case 1:  return set (g, juce::MathConstants<double>::sqrt2, 1.0, 0.0, 0.0);
            case 2:  return set (g / std::sqrt (a), k, 1.0, k * a, a * a);
            case 3:  return set (g * std::sqrt (a), k, a * a, k * a, 1.0);
            case 4:  return set (g, k / a, 1.0, k * a, 1.0);
            case 5:  return set (g, k / 3.0, 0.0, 0.0, 1.0);
            default: return;
        }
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
    /** Mixes the high, band and low outputs of a filter with the prewarped frequency g and the damping k. */
    void set (double g, double k, double highGain, double bandGain, double lowGain) noexcept
    {
        const auto a1 = 1.0 / (1.0 + g * (g + k)), a2 = g * a1, a3 = g * a2;
        const auto bandMix = bandGain - k * highGain, lowMix = lowGain - highGain;

        input = highGain + bandMix * a2 + lowMix * a3;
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
