#pragma once

#include "dsp/SineTable.h"

namespace mf
{

/** Evaluates waveforms whose corners are rounded with polynomials, so that they hardly alias.

    The caller moves the phase: a voice does so for several oscillators at once. */
class PolyBLEP
{
public:
    enum Waveform
    {
        Sine = 0,
        Cosine,
        Triangle,
        Square,
        Pulse,
        Sawtooth,
        Ramp,
        SkewedTriangle,
        SteppedSquare,
        HalfRectifiedSine,
        FullRectifiedSine,
        TriangularPulse,
        FixedTrapezoid,
        VariableTrapezoid,
        WhiteNoise
    };

    /** Where each sample lies in its period, from 0 to just below 1, and how far the phase moves there. */
    struct Phases
    {
        const double* positions;
        const double* increments;
    };

    /** @param pulseWidth   0 to 1, for the waveforms that have one */
    void render (float* output, int numSamples, Phases, Waveform, double pulseWidth) noexcept;

private:
    juce::Random noise;
    juce::SharedResourcePointer<orva::SineTable> sineTable;
};

} // namespace mf
