#include "sampler/streaming/Interpolation.h"

namespace orva
{

namespace
{

// Four samples at once, in the registers that every x86-64 and ARM64 processor has
typedef float Floats __attribute__ ((vector_size (16)));
typedef juce::int32 Ints __attribute__ ((vector_size (16)));
typedef juce::uint32 Fractions __attribute__ ((vector_size (16)));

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

Neighbours readNeighbours (const float* samples, const Position (&at)[4]) noexcept
{
    typedef double Pairs __attribute__ ((vector_size (16)));

    const auto read = [=] (Position position) { return readPair<double> (samples, position); };
    const auto a = (Floats) Pairs { read (at[0]), read (at[1]) };
    const auto b = (Floats) Pairs { read (at[2]), read (at[3]) };
    return { __builtin_shufflevector (a, b, 0, 2, 4, 6), __builtin_shufflevector (a, b, 1, 3, 5, 7) };
}

Neighbours readNeighbours (const int16_t* samples, const Position (&at)[4]) noexcept
{
    const auto read = [=] (Position position) { return readPair<juce::int32> (samples, position); };
    const Ints pairs { read (at[0]), read (at[1]), read (at[2]), read (at[3]) };
    return { __builtin_convertvector ((pairs << 16) >> 16, Floats), __builtin_convertvector (pairs >> 16, Floats) };
}

template <typename Sample, typename... Outputs>
void interpolateFour (const Sample* samples, const Position (&at)[4], Fractions fractions, int index, Outputs... outputs) noexcept
{
    const auto [first, second] = readNeighbours (samples, at);
    const auto way = __builtin_convertvector ((Ints) (fractions >> 8), Floats) * (1.0f / (1 << 24));
    const auto value = first + way * (second - first);

    const auto write = [=] (InterpolatedOutput output)
    {
        const Floats result = value * output.gain;
        std::memcpy (output.samples + index, &result, sizeof (result));
    };

    (write (outputs), ...);
}

template <typename Sample, typename... Outputs>
void interpolateEvenly (const Sample* samples, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    const auto step = toPosition (positions.step);
    const auto low = (juce::uint32) step;
    auto next = toPosition (positions.start);
    auto fractions = (juce::uint32) next + Fractions { 0, low, 2 * low, 3 * low };

    for (int i = 0; i < numPositions; i += 4)
    {
        interpolateFour (samples, { next, next + step, next + 2 * step, next + 3 * step }, fractions, i, outputs...);
        next += 4 * step;
        fractions += 4 * low;
    }
}

template <typename Sample, typename... Outputs>
void interpolateUnevenly (const Sample* samples, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    auto next = toPosition (positions.start);

    for (int i = 0; i < numPositions; i += 4)
    {
        Position at[4];

        for (int j = 0; j < 4; ++j)
        {
            at[j] = next;
            next += toPosition (positions.steps[i + j]);
        }

        interpolateFour (samples, at, Fractions { (juce::uint32) at[0], (juce::uint32) at[1], (juce::uint32) at[2], (juce::uint32) at[3] }, i, outputs...);
    }
}

template <typename... Outputs>
void interpolateAny (const SourceSamples& source, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    jassert (numPositions % 4 == 0);
    ((outputs.gain *= source.factor), ...);

    const auto read = [&] (const auto* samples)
    {
        if (positions.steps != nullptr)
            interpolateUnevenly (samples, positions, numPositions, outputs...);
        else
            interpolateEvenly (samples, positions, numPositions, outputs...);
    };

    if (source.integers != nullptr)
        read (source.integers);
    else
        read (source.floats);
}

} // namespace

void interpolate (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput output) noexcept
{
    interpolateAny (source, positions, numPositions, output);
}

void interpolate (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput left, InterpolatedOutput right) noexcept
{
    interpolateAny (source, positions, numPositions, left, right);
}

} // namespace orva
