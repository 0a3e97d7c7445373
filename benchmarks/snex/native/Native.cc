/*
 * Compiles the text of the signal programs as C++ and lists each one under its name as a plain
 * function, to be timed beside the compiled program.
 */
#include "Native.h"
#include "tests/snex/both/Types.h"

using namespace cplusplus;

namespace
{
#include "benchmarks/snex/both/Programs.h"

template <void (*function) (block)>
void run (float* samples, int numSamples)
{
    function ({ samples, numSamples });
}
}

namespace native
{

const Program programs[11] =
{
    { "gain", run<gain> }, { "onePole", run<onePole> }, { "biquad", run<biquad> }, { "fm", run<fm> }, { "saturator", run<saturator> }, { "delay", run<delay> },
    { "wavetable", run<wavetable> }, { "envelope", run<envelope> }, { "comb", run<comb> }, { "noise", run<noise> }, { "waveshaper", run<waveshaper> }
};

void gainOfFour (float* samples, int numSamples, const float& factor)
{
    // Aligned to 4 so that it may start at any float. The loop ends on equality, so numSamples
    // must be a multiple of four.
    typedef float Four __attribute__ ((vector_size (16), aligned (4)));
    // A local copy, because writing the samples could otherwise change what the reference refers
    // to.
    const auto f = factor;

    for (auto* s = (Four*) samples; s != (Four*) (samples + numSamples); ++s)
        *s *= f;
}

} // namespace native
