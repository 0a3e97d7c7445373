#include "sampler/streaming/Interpolation.h"
#include "dsp/WideVectors.h"

namespace orva
{

namespace
{

// Eight samples at once fill one register of newer processors, and two of all others. The templates are inlined into both versions of
// `interpolateOne` and `interpolateBoth`: by themselves they would only know the small registers.
typedef float Floats __attribute__ ((vector_size (32)));
typedef juce::int32 Ints __attribute__ ((vector_size (32)));
typedef juce::uint32 Fractions __attribute__ ((vector_size (32)));

/** Positions have 32 bits behind the point: an addition finds the next one, whatever the length of the note. */
using Position = juce::int64;

Position toPosition (double samples) noexcept       { return (Position) (samples * 4294967296.0); }

/** Each sample and the one behind it are read together. */
template <typename Pair, typename Sample>
Pair readPair (const Sample* samples, Position position) noexcept
{
    static_assert (sizeof (Pair) == 2 * sizeof (Sample));
    Pair pair;
    std::memcpy (&pair, samples + (position >> 32), sizeof (pair));
    return pair;
}

struct Neighbours
{
    Floats first, second;
};

forcedinline Neighbours readNeighbours (const float* samples, const Position (&at)[8]) noexcept
{
    typedef double Pairs __attribute__ ((vector_size (32)));

    const auto read = [&] (int i) { return readPair<double> (samples, at[i]); };
    const auto a = (Floats) Pairs { read (0), read (1), read (2), read (3) };
    const auto b = (Floats) Pairs { read (4), read (5), read (6), read (7) };
    return { __builtin_shufflevector (a, b, 0, 2, 4, 6, 8, 10, 12, 14), __builtin_shufflevector (a, b, 1, 3, 5, 7, 9, 11, 13, 15) };
}

forcedinline Neighbours readNeighbours (const int16_t* samples, const Position (&at)[8]) noexcept
{
    const auto read = [&] (int i) { return readPair<juce::int32> (samples, at[i]); };
    const Ints pairs { read (0), read (1), read (2), read (3), read (4), read (5), read (6), read (7) };
    return { __builtin_convertvector ((pairs << 16) >> 16, Floats), __builtin_convertvector (pairs >> 16, Floats) };
}

template <typename Sample, typename... Outputs>
forcedinline void interpolateEight (const Sample* samples, const Position (&at)[8], const Fractions& fractions, int index, Outputs... outputs) noexcept
{
    const auto [first, second] = readNeighbours (samples, at);
    const auto way = __builtin_convertvector ((Ints) (fractions >> 8), Floats) * (1.0f / (1 << 24));
    const auto value = first + way * (second - first);

    const auto write = [&] (InterpolatedOutput output)
    {
        const Floats result = value * output.gain;
        std::memcpy (output.samples + index, &result, sizeof (result));
    };

    (write (outputs), ...);
}

template <typename Sample, typename... Outputs>
forcedinline void interpolateEvenly (const Sample* samples, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    const auto step = toPosition (positions.step);
    const auto low = (juce::uint32) step;
    auto next = toPosition (positions.start);
    auto fractions = (juce::uint32) next + low * Fractions { 0, 1, 2, 3, 4, 5, 6, 7 };

    for (int i = 0; i < numPositions; i += 8)
    {
        interpolateEight (samples, { next, next + step, next + 2 * step, next + 3 * step, next + 4 * step, next + 5 * step, next + 6 * step, next + 7 * step },
                          fractions, i, outputs...);
        next += 8 * step;
        fractions += 8 * low;
    }
}

template <typename Sample, typename... Outputs>
forcedinline void interpolateUnevenly (const Sample* samples, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    auto next = toPosition (positions.start);

    for (int i = 0; i < numPositions; i += 8)
    {
        Position at[8];
        Fractions fractions;

        for (int j = 0; j < 8; ++j)
        {
            at[j] = next;
            fractions[j] = (juce::uint32) next;
            next += toPosition (positions.steps[i + j]);
        }

        interpolateEight (samples, at, fractions, i, outputs...);
    }
}

template <typename Sample, typename... Outputs>
forcedinline void interpolateFrom (const Sample* samples, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    if (positions.steps != nullptr)
        interpolateUnevenly (samples, positions, numPositions, outputs...);
    else
        interpolateEvenly (samples, positions, numPositions, outputs...);
}

template <typename... Outputs>
forcedinline void interpolateAny (const SourceSamples& source, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    jassert (numPositions % 8 == 0);
    ((outputs.gain *= source.factor), ...);

    if (source.integers != nullptr)
        interpolateFrom (source.integers, positions, numPositions, outputs...);
    else
        interpolateFrom (source.floats, positions, numPositions, outputs...);
}

ORVA_WIDE_VECTORS
void interpolateOne (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput output) noexcept
{
    interpolateAny (source, positions, numPositions, output);
}

ORVA_WIDE_VECTORS
void interpolateBoth (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput left, InterpolatedOutput right) noexcept
{
    interpolateAny (source, positions, numPositions, left, right);
}

} // namespace

void interpolate (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput output) noexcept
{
    interpolateOne (source, positions, numPositions, output);
}

void interpolate (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput left, InterpolatedOutput right) noexcept
{
    interpolateBoth (source, positions, numPositions, left, right);
}

} // namespace orva
