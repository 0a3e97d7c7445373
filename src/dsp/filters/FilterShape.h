#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** Clamps a value; not-a-number becomes the lower limit. */
inline double clampSafely (double low, double high, double value) noexcept
{
    return value > low ? (value < high ? value : high) : low;
}

// The limits of filters. The gain is a factor.
inline double limitFrequency (double hertz) noexcept    { return clampSafely (20.0, 20000.0, hertz); }
inline double limitQ (double q) noexcept                { return clampSafely (0.3, 9.999, q); }
inline double limitGain (double factor) noexcept        { return clampSafely (-18.0, 18.0, factor); }

/** Filters blow up when they are tuned to half the sample rate or above: the highest frequency for coefficients. */
inline double limitToSampleRate (double frequency, double sampleRate) noexcept
{
    return std::min (frequency, 0.49 * sampleRate);
}

/** The settings from which the coefficients of a filter are computed. The gain is a factor. */
struct FilterSettings
{
    double sampleRate = 44100.0, frequency = 1000.0, q = 1.0, gain = 1.0;
    int mode = -1;
};

/** The curves that filters are drawn with, as they sound. */
namespace FilterShape
{
    using Function = juce::IIRCoefficients (const FilterSettings&);

    Function lowPass, highPass;                             // without resonance
    Function resonantLowPass, resonantHighPass;
    Function lowShelf, highShelf, peak, flat;

    /** Of four poles in a row whose output is fed back: the two that ring. */
    juce::IIRCoefficients fourPoles (const FilterSettings&, double poleFrequency, double feedback);

    juce::IIRCoefficients amplify (juce::IIRCoefficients, double factor);
}

/** A choice of a filter algorithm's "Mode" and the curve that stands for it. */
struct FilterSubMode
{
    const char* name;
    FilterShape::Function* shape;
};

} // namespace orva
