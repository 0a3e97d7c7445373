#include "dsp/filters/StaticBiquadSubType.h"
#include "dsp/WideVectors.h"

namespace orva
{

ORVA_WIDE_VECTORS
int StaticBiquadSubType::runSteps (State& left, State& right, float* l, float* r, int i, int end) const noexcept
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

int StaticBiquadSubType::processInSteps (State& left, State& right, float* l, float* r, int i, int end) const noexcept
{
    // A band of an equaliser at 0 dB passes all as it is. What it has heard by then is missed by nobody: its part begins at nothing.
    if (input == 1.0 && band == 0.0 && low == 0.0)
    {
        left = right = {};
        return end;
    }

    return runSteps (left, right, l, r, i, end);
}

} // namespace orva
