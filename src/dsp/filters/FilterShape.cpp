#include "dsp/filters/FilterShape.h"

namespace orva
{

juce::IIRCoefficients makeShape (FilterShape shape, const FilterSettings& settings)
{
    using Coefficients = juce::IIRCoefficients;

    const auto rate = settings.sampleRate;
    const auto frequency = limitToSampleRate (settings.frequency, rate);
    const auto q = settings.q;
    const auto gain = static_cast<float> (std::max (1.0e-5, settings.gain));

    switch (shape)
    {
        case FilterShape::resonantLowPass:  return Coefficients::makeLowPass (rate, frequency, q);
        case FilterShape::highPass:         return Coefficients::makeHighPass (rate, frequency, q);
        case FilterShape::bandPass:         return Coefficients::makeBandPass (rate, frequency);
        case FilterShape::peak:             return Coefficients::makePeakFilter (rate, frequency, q, gain);
        case FilterShape::lowShelf:         return Coefficients::makeLowShelf (rate, frequency, q, gain);
        case FilterShape::highShelf:        return Coefficients::makeHighShelf (rate, frequency, q, gain);
        case FilterShape::allPass:          return Coefficients::makeAllPass (rate, frequency, q);
        case FilterShape::lowPass:          break;
    }

    return Coefficients::makeLowPass (rate, frequency);
}

} // namespace orva
