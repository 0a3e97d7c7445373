#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** A filter with two integrators has a high, a band and a low output at once. This is what a mode takes of each, at the prewarped frequency g
    and the damping k. */
struct OutputMix
{
    double g, k, high, band, low;

    /** For the settings of a filter; a is the root of its gain. */
    using Function = OutputMix (double g, double k, double a);

    static OutputMix lowPass (double g, double k, double)       { return { g, k, 0.0, 0.0, 1.0 }; }
    static OutputMix highPass (double g, double k, double)      { return { g, k, 1.0, 0.0, 0.0 }; }
    static OutputMix lowShelf (double g, double k, double a)    { return { g / std::sqrt (a), k, 1.0, k * a, a * a }; }
    static OutputMix highShelf (double g, double k, double a)   { return { g * std::sqrt (a), k, a * a, k * a, 1.0 }; }
    static OutputMix peak (double g, double k, double a)        { return { g, k / a, 1.0, k * a, 1.0 }; }

    /** A choice of such a filter, as `FilterSubMode` for others. */
    struct Mode
    {
        const char* name;
        FilterShape::Function* shape;
        Function* mix;

        OutputMix operator() (const FilterSettings& s) const noexcept
        {
            return mix (std::tan (juce::MathConstants<double>::pi * s.frequency / s.sampleRate), 1.0 / s.q, std::sqrt (std::max (1.0e-5, s.gain)));
        }
    };
};

} // namespace orva
