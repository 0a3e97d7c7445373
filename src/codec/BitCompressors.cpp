/*
 * Packs runs of 16-bit samples into fewer bits each and unpacks them again. getRequiredBits
 * measures a run, and its result picks a packer from the set. Packers of one, two and four bits
 * unpack through tables built at compile time; Grouped collects the bits of widths that straddle
 * bytes in 16-bit words. The packed bytes carry neither width nor count, so the caller must keep
 * both and unpack with the same ones. The packers hold no changing state, so threads can share
 * them.
 */
#include "codec/BitCompressors.h"
#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace olac
{

static_assert (std::endian::native == std::endian::little, "words of the file are copied as they are");

// Built at compile time, so it is ready before other static objects are constructed. It holds
// pointers to its own members, which a copy would still aim at the original.
constinit const BitCompressorSet packers;

int getRequiredBits (const int16_t* values, int numValues) noexcept
{
    // Starting from 0 makes an empty run need 0 bits.
    int smallest = 0, largest = 0;

    for (int i = 0; i < numValues; ++i)
    {
        smallest = std::min<int> (smallest, values[i]);
        largest = std::max<int> (largest, values[i]);
    }

    // Without negative values no sign is needed for 0 and 1. A run with a -1 goes on and gets 2
    // bits.
    if (smallest == 0 && largest <= 1)
        return largest;

    // A peak of 5 has 3 bits and needs 4 with its sign. -8 needs 5, since sign and magnitude in 4
    // bits end at -7. -32768 is negated as an int, so it doesn't overflow, and its 17 bits are cut
    // to 16.
    const auto magnitude = (unsigned) std::max (-smallest, largest);
    return std::min (16, (int) std::bit_width (magnitude) + 1);
}

namespace BitCompressors
{

/** The samples that each byte stands for, where a whole number of them fits into one. */
template <int valuesPerByte>
struct ByteTable
{
    /** The function gives the sample for the bits of one value. */
    constexpr explicit ByteTable (int16_t (*getValue) (int bits))
    {
        constexpr auto numBits = 8 / valuesPerByte;

        // The first sample sits in the lowest bits: with four values per byte, the byte 0b00011011
        // holds the codes 3, 2, 1, 0 in this order.
        for (int byte = 0; byte < 256; ++byte)
            for (int i = 0; i < valuesPerByte; ++i)
                values[(size_t) byte][(size_t) i] = getValue ((byte >> (i * numBits)) & ((1 << numBits) - 1));
    }

    void unpack (int16_t* dest, const uint8_t* source, int numValues) const noexcept
    {
        for (; numValues >= valuesPerByte; numValues -= valuesPerByte, dest += valuesPerByte)
            std::memcpy (dest, values[*source++].data(), 2 * valuesPerByte);

        // The last byte may be partly used. Copying only the samples that remain keeps the write
        // inside dest, and with none left the source isn't read any further.
        if (numValues > 0)
            std::memcpy (dest, values[*source].data(), 2 * (size_t) numValues);
    }

    std::array<std::array<int16_t, valuesPerByte>, 256> values {};
};

bool ZeroBit::decompress (int16_t* dest, const uint8_t*, int numValues) const noexcept
{
    std::fill_n (dest, numValues, int16_t {});
    return true;
}

//==============================================================================
bool OneBit::compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept
{
    // The loop only sets bits, so the bytes have to start at 0.
    std::fill_n (dest, getByteAmount (numValues), uint8_t {});

    for (int i = 0; i < numValues; ++i)
        dest[i / 8] |= (uint8_t) ((source[i] & 1) << (i % 8));

    return true;
}

bool OneBit::decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept
{
    static constexpr ByteTable<8> table ([] (int bit) { return (int16_t) bit; });
    table.unpack (dest, source, numValues);
    return true;
}

//==============================================================================
bool TwoBit::compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept
{
    std::fill_n (dest, getByteAmount (numValues), uint8_t {});

    // -1 becomes 3, 1 becomes 1 and 0 stays 0.
    for (int i = 0; i < numValues; ++i)
        dest[i / 4] |= (uint8_t) (((source[i] & 1) | (source[i] < 0 ? 2 : 0)) << (2 * (i % 4)));

    return true;
}

bool TwoBit::decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept
{
    // Code 3 gives 1 * (1 - 2) = -1, and code 1 gives 1 * (1 - 0) = 1.
    static constexpr ByteTable<4> table ([] (int bits) { return (int16_t) ((bits & 1) * (1 - (bits & 2))); });
    table.unpack (dest, source, numValues);
    return true;
}

//==============================================================================
static uint8_t toNibble (int value) noexcept
{
    // -5 becomes 5 | 8 = 13, which the table in decompress turns back into 5 * -1.
    return (uint8_t) (value < 0 ? (-value & 7) | 8 : value & 7);
}

bool FourBit::compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept
{
    // The first sample of a pair takes the low half of the byte. Whole bytes are assigned, so
    // nothing needs clearing beforehand.
    for (int i = 0; i + 1 < numValues; i += 2)
        dest[i / 2] = (uint8_t) (toNibble (source[i]) | toNibble (source[i + 1]) << 4);

    // An odd last sample has a byte to itself, with the upper half 0.
    if (numValues % 2 != 0)
        dest[numValues / 2] = toNibble (source[numValues - 1]);

    return true;
}

bool FourBit::decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept
{
    static constexpr ByteTable<2> table ([] (int nibble) { return (int16_t) ((nibble & 7) * ((nibble & 8) != 0 ? -1 : 1)); });
    table.unpack (dest, source, numValues);
    return true;
}

//==============================================================================
bool EightBit::compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept
{
    for (int i = 0; i < numValues; ++i)
        dest[i] = (uint8_t) source[i];

    return true;
}

bool EightBit::decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept
{
    // The cast to int8_t brings the sign back: -3 is stored as 253 and read as -3.
    for (int i = 0; i < numValues; ++i)
        dest[i] = (int8_t) source[i];

    return true;
}

//==============================================================================
bool SixteenBit::compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept
{
    std::memcpy (dest, source, (size_t) numValues * 2);
    return true;
}

bool SixteenBit::decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept
{
    std::memcpy (dest, source, (size_t) numValues * 2);
    return true;
}

//==============================================================================
template <int numBits, int valuesPerGroup>
bool Grouped<numBits, valuesPerGroup>::compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept
{
    for (; numValues >= valuesPerGroup; numValues -= valuesPerGroup)
    {
        uint32_t bits = 0;
        int numPending = 0;

        // Each sample must lie between -bias and bias + 1, or its bits spill into its neighbours.
        // At most 15 bits wait when the next value comes, so even 14 more fit into 32. With 6
        // bits, the third sample makes 18 pending: the upper 16 go out as a word and 2 stay. A
        // full group ends with none pending.
        for (int i = 0; i < valuesPerGroup; ++i)
        {
            bits = bits << numBits | (uint32_t) (*source++ + bias);
            numPending += numBits;

            if (numPending >= 16)
            {
                numPending -= 16;
                const auto word = (uint16_t) (bits >> numPending);
                std::memcpy (dest, &word, 2);
                dest += 2;
            }
        }
    }

    std::memcpy (dest, source, (size_t) numValues * 2);
    return true;
}

template <int numBits, int valuesPerGroup>
bool Grouped<numBits, valuesPerGroup>::decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept
{
    for (; numValues >= valuesPerGroup; numValues -= valuesPerGroup)
    {
        // The extra word stays 0. It lets the last value of a group read a following word without
        // leaving the array.
        uint16_t words[wordsPerGroup + 1] {};
        std::memcpy (words, source, wordsPerGroup * 2);

        // Expands to one assignment per sample, with word and shift known at compile time.
        [&]<int... index> (std::integer_sequence<int, index...>)
        {
            ((dest[index] = [&]
            {
                constexpr auto firstBit = index * numBits;
                constexpr auto word = firstBit / 16;
                // Two neighbouring words are joined because a value may cross their border: with 6
                // bits, sample 2 covers bits 12 to 17, so it is shifted down by 32 - 6 - 12 = 14.
                const auto twoWords = (uint32_t) words[word] << 16 | words[word + 1];
                return (int16_t) (((twoWords >> (32 - numBits - firstBit % 16)) & ((1u << numBits) - 1)) - bias);
            }()), ...);
        }
        (std::make_integer_sequence<int, valuesPerGroup>());

        source += wordsPerGroup * 2;
        dest += valuesPerGroup;
    }

    std::memcpy (dest, source, (size_t) numValues * 2);
    return true;
}

// The member functions are defined only in this file, so each combination that the header derives
// from must be instantiated here.
template struct Grouped<6, 8>;
template struct Grouped<10, 8>;
template struct Grouped<12, 4>;
template struct Grouped<14, 8>;

} // namespace BitCompressors
} // namespace olac
