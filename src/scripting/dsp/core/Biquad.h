/*
 * Filters up to two channels with one shared set of coefficients and a separate history for each
 * channel. setParameter stores a value, then updateFilters() calculates the coefficients and hands
 * them to both filters. Until the first valid setParameter the JUCE filters have no coefficients
 * and leave the signal alone. The first one, whichever parameter it sets, switches them on with
 * the defaults for the rest.
 */
#pragma once

#include <array>
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "biquad". It passes the signal until a parameter is set. */
class Biquad : public CoreModule
{
public:
    enum Parameter { Frequency = 0, Q, Gain, Mode };
    enum FilterMode { LowPass = 0, HighPass, LowShelf, HighShelf, Peak };

    Biquad() : CoreModule (names) {}

    void prepareToPlay (double newSampleRate, int) override
    {
        sampleRate = newSampleRate;

        // The coefficients depend on the sample rate, so they have to be renewed here. Before a
        // parameter is set this is skipped, as it would switch the filters on.
        if (isSet)
            updateFilters();
    }

    void reset() noexcept override
    {
        for (auto& filter : filters)
            filter.reset();
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        for (int i = 0; i < getNumUsed (numChannels); ++i)
            filters[static_cast<size_t> (i)].processSamples (data[i], numSamples);
    }

    float getParameter (int index) const override
    {
        return juce::isPositiveAndBelow (index, values.size()) ? values[static_cast<size_t> (index)] : -1.0f;
    }

    void setParameter (int index, float newValue) override
    {
        if (! juce::isPositiveAndBelow (index, values.size()))
            return;

        // Modes are whole numbers: 2.7 becomes 2, LowShelf.
        values[static_cast<size_t> (index)] = index == Mode ? std::trunc (newValue) : newValue;
        isSet = true;
        updateFilters();
    }

private:
    static constexpr const char* names[] { "Frequency", "Q", "Gain", "Mode" };

    void updateFilters()
    {
        coefficients = calculate();

        for (auto& filter : filters)
            filter.setCoefficients (coefficients);
    }

    juce::IIRCoefficients calculate() const
    {
        // JUCE needs a frequency above zero and no higher than half the sample rate. At 44.1 kHz
        // the upper limit is about 22006 Hz.
        const auto frequency = juce::jlimit (1.0, sampleRate * 0.499, static_cast<double> (values[Frequency]));
        const auto q = juce::jmax (0.001, static_cast<double> (values[Q]));
        // A linear factor, not decibels. It stays above zero because the peak filter divides by
        // its square root.
        const auto gain = juce::jmax (0.00001f, values[Gain]);

        switch (static_cast<int> (values[Mode]))
        {
            // Neither pass filter takes q; these overloads use JUCE's default for it.
            case LowPass:   return juce::IIRCoefficients::makeLowPass (sampleRate, frequency);
            case HighPass:  return juce::IIRCoefficients::makeHighPass (sampleRate, frequency);
            case LowShelf:  return juce::IIRCoefficients::makeLowShelf (sampleRate, frequency, q, gain);
            case HighShelf: return juce::IIRCoefficients::makeHighShelf (sampleRate, frequency, q, gain);
            case Peak:      return juce::IIRCoefficients::makePeakFilter (sampleRate, frequency, q, gain);
            // An unknown mode keeps the response that was last calculated.
            default:        return coefficients;
        }
    }

    bool isSet = false;
    double sampleRate = 44100.0;
    std::array<float, 4> values { 20000.0f, 1.0f, 0.0f, 0.0f };
    juce::IIRCoefficients coefficients { 1.0, 0.0, 0.0, 1.0, 0.0, 0.0 };
    std::array<juce::IIRFilter, 2> filters;
};

} // namespace orva::ScriptingDsp
