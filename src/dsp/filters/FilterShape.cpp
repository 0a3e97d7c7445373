#include "dsp/filters/FilterShape.h"

namespace orva::FilterShape
{

using Coefficients = juce::IIRCoefficients;

static float getGain (const FilterSettings& s) noexcept    { return static_cast<float> (std::max (1.0e-5, s.gain)); }

Coefficients lowPass (const FilterSettings& s)             { return Coefficients::makeLowPass (s.sampleRate, s.frequency); }
Coefficients highPass (const FilterSettings& s)            { return Coefficients::makeHighPass (s.sampleRate, s.frequency); }
Coefficients resonantLowPass (const FilterSettings& s)     { return Coefficients::makeLowPass (s.sampleRate, s.frequency, s.q); }
Coefficients resonantHighPass (const FilterSettings& s)    { return Coefficients::makeHighPass (s.sampleRate, s.frequency, s.q); }
Coefficients lowShelf (const FilterSettings& s)            { return Coefficients::makeLowShelf (s.sampleRate, s.frequency, s.q, getGain (s)); }
Coefficients highShelf (const FilterSettings& s)           { return Coefficients::makeHighShelf (s.sampleRate, s.frequency, s.q, getGain (s)); }
Coefficients peak (const FilterSettings& s)                { return Coefficients::makePeakFilter (s.sampleRate, s.frequency, s.q, getGain (s)); }
Coefficients flat (const FilterSettings&)                  { return { 1.0, 0.0, 0.0, 1.0, 0.0, 0.0 }; }

Coefficients amplify (Coefficients c, double factor)
{
    for (int i = 0; i < 3; ++i)
        c.coefficients[i] *= static_cast<float> (factor);

    return c;
}

/** In units of their own frequency, the poles lie at -1 + side * (1 +- i), and two more further left. */
Coefficients fourPoles (const FilterSettings& s, double poleFrequency, double feedback)
{
    const auto side = std::sqrt (0.5) * std::pow (feedback, 0.25), distance = std::hypot (1.0 - side, side);
    const auto q = distance / (2.0 * std::max (0.005, 1.0 - side));

    return amplify (Coefficients::makeLowPass (s.sampleRate, limitToSampleRate (poleFrequency * distance, s.sampleRate), q), 2.0 / (1.0 + feedback));
}

} // namespace orva::FilterShape
