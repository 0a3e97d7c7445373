/*
 * Turns settings into coefficients in update, then filters sample by sample in process, with the
 * sound's memory in a State that the caller keeps. Until the first update the mode is -1 and the
 * input passes unchanged. A mode's number is its place in the modes table, whose entries give the
 * matching response curves.
 */
#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** A state-variable filter in trapezoidal form, 12 dB an octave. */
struct StateVariableFilterSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("svf"); return id; }

    // Falls from 1 at q = 0 to 0.01 at q = 10, and reaches zero just above that.
    static double getDamping (const FilterSettings& settings) noexcept    { return 1.0 - 0.99 * settings.q * 0.1; }

    static constexpr FilterSubMode modes[] { { "LP", [] (const FilterSettings& s) { return juce::IIRCoefficients::makeLowPass (s.sampleRate, s.frequency, 1.0 / getDamping (s)); } },
                                             { "HP", [] (const FilterSettings& s) { return juce::IIRCoefficients::makeHighPass (s.sampleRate, s.frequency, 1.0 / getDamping (s)); } },
                                             { "BP", [] (const FilterSettings& s) { return FilterShape::amplify (juce::IIRCoefficients::makeBandPass (s.sampleRate, s.frequency, 1.0 / getDamping (s)), 1.0 / getDamping (s)); } },
                                             { "Notch", [] (const FilterSettings& s) { return juce::IIRCoefficients::makeNotchFilter (s.sampleRate, s.frequency, 1.0 / getDamping (s)); } },
                                             { "Allpass", FilterShape::flat } };

    struct State
    {
        float band = 0.0f, low = 0.0f, lastInput = 0.0f;
    };

    void update (const FilterSettings& settings) noexcept
    {
        mode = settings.mode;
        // A quarter of the sample rate gives tan (pi / 4) = 1. The frequency must stay below half
        // the rate, where the tangent turns negative.
        g = static_cast<float> (std::tan (juce::MathConstants<double>::pi * settings.frequency / settings.sampleRate));
        k = static_cast<float> (mode == 4 ? 1.0 / settings.q : getDamping (settings));

        c1 = g / (1.0f + g * (g + k));
        c2 = 2.0f * (g + k) * c1;
        c3 = g * c1;
        c4 = 2.0f * c1;
    }

    float process (State& s, float x) const noexcept
    {
        if (mode == 4)
            return processAllpass (s, x);

        if (mode < 0 || mode > 4)
            return x;

        const auto difference = x + s.lastInput - 2.0f * s.low;
        const auto band = s.band + c1 * difference - c2 * s.band;

        // Needs the band of the previous sample, so s.band is replaced only afterwards.
        s.low += c4 * s.band + c3 * difference;
        s.band = band;
        s.lastInput = x;

        switch (mode)
        {
            case 0:   return s.low;
            case 1:   return x - k * band - s.low;
            case 2:   return band;
            default:  return x - k * band;
        }
    }

private:
    float processAllpass (State& s, float x) const noexcept
    {
        // Solves the loop for this sample's high-pass directly. The state holds the integrators'
        // memories here, not the last outputs as in process.
        const auto high = (x - (k + g) * s.band - s.low) / (1.0f + g * (g + k));
        const auto band = s.band + g * high;

        s.band = band + g * high;
        s.low += 2.0f * g * band;
        return x - 2.0f * k * band;
    }

    int mode = -1;
    float g = 0.0f, k = 1.0f, c1 = 0.0f, c2 = 0.0f, c3 = 0.0f, c4 = 0.0f;
};

} // namespace orva
