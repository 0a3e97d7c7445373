#include "Native.h"

namespace native
{

void gain (float* samples, int numSamples, const float& factor)
{
    const auto f = factor;

    for (auto* s = samples; s != samples + numSamples; ++s)
        *s *= f;
}

void onePole (float* samples, int numSamples, float& state, const float& coefficient)
{
    auto y = state;
    const auto a = coefficient;

    for (auto* s = samples; s != samples + numSamples; ++s)
    {
        y += (*s - y) * a;
        *s = y;
    }

    state = y;
}

void biquad (float* samples, int numSamples, Filter& filter)
{
    auto f = filter;

    for (auto* s = samples; s != samples + numSamples; ++s)
    {
        const auto out = (f.b0 * *s) + f.z1;
        f.z1 = ((f.b1 * *s) - (f.a1 * out)) + f.z2;
        f.z2 = (f.b2 * *s) - (f.a2 * out);
        *s = out;
    }

    filter = f;
}

void gainOfFour (float* samples, int numSamples, const float& factor)
{
    typedef float Four __attribute__ ((vector_size (16), aligned (4)));
    const auto f = factor;

    for (auto* s = (Four*) samples; s != (Four*) (samples + numSamples); ++s)
        *s *= f;
}

} // namespace native
