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
                                             { "Reso Low", FilterShape::resonantLowPass } };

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
    int processInSteps (State& left, State& right, float* l, float* r, int i, int end) const noexcept
    {
        typedef double Two __attribute__ ((vector_size (2 * sizeof (double))));     // one for each channel

        // state' = M * state + v * x, and one sample later M * (M * state + v * x0) + v * x1
        const auto m00 = bandDecay, m01 = -coupling, m10 = coupling, m11 = lowDecay, v0 = coupling, v1 = lowInput;
        const auto s00 = m00 * m00 + m01 * m10, s01 = m00 * m01 + m01 * m11, s10 = m10 * m00 + m11 * m10, s11 = m10 * m01 + m11 * m11;
        const auto w0 = m00 * v0 + m01 * v1, w1 = m10 * v0 + m11 * v1;

        // The second output from the first state
        const auto y0 = band * m00 + low * m10, y1 = band * m01 + low * m11, yx = band * v0 + low * v1;

        Two b { left.band, right.band }, w { left.low, right.low };

        for (; i + 1 < end; i += 2)
        {
            const Two x0 { l[i], r[i] }, x1 { l[i + 1], r[i + 1] };
            const auto first = input * x0 + (band * b + low * w);
            const auto second = (input * x1 + yx * x0) + (y0 * b + y1 * w);
            const auto nextBand = ((w0 * x0 + v0 * x1) + s01 * w) + s00 * b;
            w = ((w1 * x0 + v1 * x1) + s10 * b) + s11 * w;
            b = nextBand;

            l[i] = static_cast<float> (first[0]);
            r[i] = static_cast<float> (first[1]);
            l[i + 1] = static_cast<float> (second[0]);
            r[i + 1] = static_cast<float> (second[1]);
        }

        left = { b[0], w[0] };
        right = { b[1], w[1] };
        return i;
    }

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

    double input = 1.0, band = 0.0, low = 0.0;    // the output's share of each
    double coupling = 0.0, bandDecay = 0.0, lowInput = 0.0, lowDecay = 0.0;
};

} // namespace orva
