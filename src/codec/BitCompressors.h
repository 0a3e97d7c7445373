#pragma once

#include <array>
#include <cstdint>

namespace olac
{

/** The bits that a run of samples needs: 0 when all are 0, 1 when all are 0 or 1, else room for the largest magnitude and
    a sign, up to 16. */
int getRequiredBits (const int16_t* values, int numValues) noexcept;

/** Packers that store samples with fewer than 16 bits each. */
namespace BitCompressors
{
    struct Base
    {
        virtual ~Base() = default;

        virtual int getBitRate() const noexcept = 0;

        /** Writes at most getByteAmount bytes. Values that need more bits than the packer has are not preserved. */
        virtual bool compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept = 0;

        /** Reads at most getByteAmount bytes. */
        virtual bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept = 0;

        /** The room that a number of packed values takes in a file. */
        virtual int getByteAmount (int numValues) const noexcept = 0;
    };

    struct ZeroBit : public Base
    {
        int getBitRate() const noexcept override                        { return 0; }
        int getByteAmount (int) const noexcept override                 { return 0; }
        bool compress (uint8_t*, const int16_t*, int) const noexcept override     { return true; }
        bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept override;
    };

    /** One bit each, for the values 0 and 1. */
    struct OneBit : public Base
    {
        int getBitRate() const noexcept override                        { return 1; }
        int getByteAmount (int numValues) const noexcept override       { return (numValues + 7) / 8; }
        bool compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept override;
        bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept override;
    };

    /** A bit for "not 0" and a sign bit above it. */
    struct TwoBit : public Base
    {
        int getBitRate() const noexcept override                        { return 2; }
        int getByteAmount (int numValues) const noexcept override       { return (numValues + 3) / 4; }
        bool compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept override;
        bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept override;
    };

    /** Three bits of magnitude and a sign bit above them. */
    struct FourBit : public Base
    {
        int getBitRate() const noexcept override                        { return 4; }
        int getByteAmount (int numValues) const noexcept override       { return (numValues + 1) / 2; }
        bool compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept override;
        bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept override;
    };

    struct EightBit : public Base
    {
        int getBitRate() const noexcept override                        { return 8; }
        int getByteAmount (int numValues) const noexcept override       { return numValues; }
        bool compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept override;
        bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept override;
    };

    struct SixteenBit : public Base
    {
        int getBitRate() const noexcept override                        { return 16; }
        int getByteAmount (int numValues) const noexcept override       { return 2 * numValues; }
        bool compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept override;
        bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept override;
    };

    /** Widths that don't divide a byte. A bias makes the values positive; the bits of a group of them, highest first, fill
        16-bit words. Values after the last full group are stored as they are. */
    template <int numBits, int valuesPerGroup>
    struct Grouped : public Base
    {
        static constexpr int bias = (1 << (numBits - 1)) - 1;
        static constexpr int wordsPerGroup = numBits * valuesPerGroup / 16;
        static_assert (numBits * valuesPerGroup % 16 == 0);

        int getBitRate() const noexcept override                        { return numBits; }
        bool compress (uint8_t* dest, const int16_t* source, int numValues) const noexcept override;
        bool decompress (int16_t* dest, const uint8_t* source, int numValues) const noexcept override;
    };

    // With a partial group the byte amounts exceed what is written; files have that room all the same.
    struct SixBit final : public Grouped<6, 8>
    {
        int getByteAmount (int n) const noexcept override               { return 6 * n / 8 + 2 * (n % 8); }
    };

    struct TenBit final : public Grouped<10, 8>
    {
        int getByteAmount (int n) const noexcept override               { return 5 * n / 4 + 2 * (n % 8); }
    };

    struct TwelveBit final : public Grouped<12, 4>
    {
        int getByteAmount (int n) const noexcept override               { return 6 * n / 4 + n % 4; }
    };

    struct FourteenBit final : public Grouped<14, 8>
    {
        int getByteAmount (int n) const noexcept override               { return 14 * n / 8 + 2 * (n % 8); }
    };
}

/** The packer for each number of bits from 0 to 16: the narrowest one that has room for it. */
class BitCompressorSet
{
public:
    static constexpr int maxBits = 16;

    const BitCompressors::Base& operator[] (int numBits) const noexcept     { return *packers[(size_t) numBits]; }

private:
    BitCompressors::ZeroBit zero;
    BitCompressors::OneBit one;
    BitCompressors::TwoBit two;
    BitCompressors::FourBit four;
    BitCompressors::SixBit six;
    BitCompressors::EightBit eight;
    BitCompressors::TenBit ten;
    BitCompressors::TwelveBit twelve;
    BitCompressors::FourteenBit fourteen;
    BitCompressors::SixteenBit sixteen;

    const std::array<const BitCompressors::Base*, maxBits + 1> packers {
        &zero, &one, &two, &four, &four, &six, &six, &eight, &eight, &ten, &ten,
        &twelve, &twelve, &fourteen, &fourteen, &sixteen, &sixteen };
};

extern const BitCompressorSet packers;

} // namespace olac
