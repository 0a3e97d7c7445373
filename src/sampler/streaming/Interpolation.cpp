/*
 * Reads one channel at fractional positions, eight at a time, and adds the values to one or two
 * outputs. Each call first tries interpolateClosely, which handles 16-bit samples at small
 * constant steps; when that returns false, interpolateOne or interpolateBoth does the work. Those
 * choose by sample format and kind of step, and all paths end in addBetween. Positions are
 * fixed-point numbers: the upper 32 bits choose the sample, the lower 32 tell how far it is to the
 * next.
 */
#include "sampler/streaming/Interpolation.h"
#include "dsp/WideVectors.h"

#ifdef __x86_64__
 #include <immintrin.h>
#endif

namespace orva
{

namespace
{

// Eight samples at once fill one register of newer processors, and two of all others. The templates are inlined into both versions of
// `interpolateOne` and `interpolateBoth`: by themselves they would only know the small registers.
typedef float Floats __attribute__ ((vector_size (32)));
typedef juce::int32 Ints __attribute__ ((vector_size (32)));
// Unsigned, so that sums wrap at a whole sample. The carry is kept by the 64-bit positions.
typedef juce::uint32 Fractions __attribute__ ((vector_size (32)));

/** Positions have 32 bits behind the point: an addition finds the next one, whatever the length of the note. */
using Position = juce::int64;

// 1.5 samples become 0x180000000: a 1 above the fraction and 0x80000000 in it. Positions have to
// stay below 2^31 samples to fit.
Position toPosition (double samples) noexcept       { return (Position) (samples * 4294967296.0); }

/** Each sample and the one behind it are read together. */
template <typename Pair, typename Sample>
Pair readPair (const Sample* samples, Position position) noexcept
{
    static_assert (sizeof (Pair) == 2 * sizeof (Sample));
    Pair pair;
    // The shift rounds down to the sample at or before the position. Copying bytes lets a pair
    // begin at any sample, aligned or not.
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
    // The doubles just carry the bits of two floats each. In a and b, first and second samples
    // alternate, so the even places give the first ones and the odd places the second ones.
    const auto a = (Floats) Pairs { read (0), read (1), read (2), read (3) };
    const auto b = (Floats) Pairs { read (4), read (5), read (6), read (7) };
    return { __builtin_shufflevector (a, b, 0, 2, 4, 6, 8, 10, 12, 14), __builtin_shufflevector (a, b, 1, 3, 5, 7, 9, 11, 13, 15) };
}

forcedinline Neighbours separate (const Ints& pairs) noexcept
{
    // The first sample is in the low 16 bits. Shifting signed numbers right keeps their signs:
    // 0xffff0003 gives 3 and -1.
    return { __builtin_convertvector ((pairs << 16) >> 16, Floats), __builtin_convertvector (pairs >> 16, Floats) };
}

forcedinline Neighbours readNeighbours (const int16_t* samples, const Position (&at)[8]) noexcept
{
    const auto read = [&] (int i) { return readPair<juce::int32> (samples, at[i]); };
    return separate (Ints { read (0), read (1), read (2), read (3), read (4), read (5), read (6), read (7) });
}

/** @param fractions    with 24 bits */
template <typename... Outputs>
forcedinline void addBetween (const Neighbours& neighbours, const Fractions& fractions, int index, Outputs... outputs) noexcept
{
    // 24 bits fit a float exactly and leave the sign bit clear, so the signed conversion is right.
    // 0x800000 becomes 0.5, and neighbours 2 and 4 then give 3.
    const auto way = __builtin_convertvector ((Ints) fractions, Floats) * (1.0f / (1 << 24));
    const auto value = neighbours.first + way * (neighbours.second - neighbours.first);

    const auto add = [&] (InterpolatedOutput output)
    {
        Floats sum;
        std::memcpy (&sum, output.samples + index, sizeof (sum));
        sum += value * output.gain;
        std::memcpy (output.samples + index, &sum, sizeof (sum));
    };

    (add (outputs), ...);
}

template <typename Sample, typename... Outputs>
forcedinline void interpolateEight (const Sample* samples, const Position (&at)[8], const Fractions& fractions, int index, Outputs... outputs) noexcept
{
    addBetween (readNeighbours (samples, at), fractions >> 8, index, outputs...);
}

template <typename Sample, typename... Outputs>
forcedinline void interpolateEvenly (const Sample* samples, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    const auto step = toPosition (positions.step);
    const auto low = (juce::uint32) step;
    auto next = toPosition (positions.start);
    // With a step of 1.5 and a whole start, the fractions run 0, 0.5, 0, 0.5; the whole samples
    // are counted in next.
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

        // A position is stored before its step is added, so steps[i + j] leads from position i + j
        // to the one after it, across blocks too.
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
    // The loops write whole blocks: 12 positions would touch 16 outputs. The gains below are
    // changed in copies, so the caller's stay as they are.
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

#ifdef __x86_64__

/** Most notes step by two samples at most. What four of their positions need then lies within eight samples: those are read at once, and
    a shuffle of their bytes finds the neighbours. False, and nothing has happened, where that isn't so. */
template <typename... Outputs>
__attribute__ ((target ("avx2,fma")))
bool interpolateClosely (const SourceSamples& source, const ReadPositions& positions, int numPositions, Outputs... outputs) noexcept
{
    static const bool canShuffle = __builtin_cpu_supports ("avx2") && __builtin_cpu_supports ("fma");

    // Comes before anything is written, so the caller can start over on the general path. At a
    // step of 2, a first position of 0.9 puts the fourth at 6.9, whose neighbour is sample 7, the
    // last of the eight. A larger step could need sample 8.
    if (! canShuffle || source.integers == nullptr || positions.steps != nullptr || positions.step > 2.0)
        return false;

    ((outputs.gain *= source.factor), ...);
    // The short step loses the lowest 8 bits, but next advances by the full one, so the error
    // doesn't grow from block to block.
    const auto step = toPosition (positions.step), shortStep = step >> 8;
    auto next = toPosition (positions.start);

    for (int i = 0; i < numPositions; i += 8, next += 8 * step)
    {
        // With 24 bits behind the point, and 8 before it
        const auto start = next >> 8;
        const auto at = (juce::uint32) start + (juce::uint32) shortStep * Fractions { 0, 1, 2, 3, 4, 5, 6, 7 };
        const auto index = at >> 24;
        // Just 8 bits of the whole position are left, which is enough for distances within four.
        // The mask mends those that wrapped: 1 - 255 gives 2.
        const auto indexInFour = (index - __builtin_shufflevector (index, index, 0, 0, 0, 0, 4, 4, 4, 4)) & 255;

        const auto readEight = [&] (Position p) { return _mm_loadu_si128 (reinterpret_cast<const __m128i*> (source.integers + (p >> 24))); };
        // The lower half serves positions 0 to 3 and the upper half 4 to 7, since the shuffle
        // moves no bytes between halves.
        const auto samples = _mm256_set_m128i (readEight (start + 4 * shortStep), readEight (start));
        // An index of 3 gives the byte numbers 6, 7, 8 and 9, which are samples 3 and 4.
        const auto pairs = _mm256_shuffle_epi8 (samples, (__m256i) (indexInFour * 0x02020202 + 0x03020100));

        addBetween (separate ((Ints) pairs), at & 0xffffff, i, outputs...);
    }

    return true;
}

#else

template <typename... Arguments>
bool interpolateClosely (Arguments&&...) noexcept    { return false; }

#endif

} // namespace

void interpolate (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput output) noexcept
{
    if (! interpolateClosely (source, positions, numPositions, output))
        interpolateOne (source, positions, numPositions, output);
}

void interpolate (const SourceSamples& source, const ReadPositions& positions, int numPositions, InterpolatedOutput left, InterpolatedOutput right) noexcept
{
    if (! interpolateClosely (source, positions, numPositions, left, right))
        interpolateBoth (source, positions, numPositions, left, right);
}

} // namespace orva
