#include "codec/BitCompressors.h"

#include <doctest/doctest.h>
#include <juce_core/juce_core.h>
#include <vector>

using namespace olac;

TEST_CASE ("Packers bring back every value that they have room for")
{
    struct Case { int bits, smallest, largest, bytesFor4096, bytesFor257; };

    for (const auto& c : { Case { 1, 0, 1, 512, 33 },
                           Case { 2, -1, 1, 1024, 65 },
                           Case { 4, -7, 7, 2048, 129 },
                           Case { 6, -31, 32, 3072, 194 },
                           Case { 8, -128, 127, 4096, 257 },
                           Case { 10, -511, 512, 5120, 323 },
                           Case { 12, -2047, 2048, 6144, 386 },
                           Case { 14, -8191, 8192, 7168, 451 },
                           Case { 16, -32768, 32767, 8192, 514 } })
    {
        CAPTURE (c.bits);
        const auto& packer = packers[c.bits];
        CHECK (packer.getByteAmount (4096) == c.bytesFor4096);
        CHECK (packer.getByteAmount (257) == c.bytesFor257);

        juce::Random random (c.bits);

        for (int numValues = 1; numValues < 40; ++numValues)
        {
            std::vector<int16_t> values ((size_t) numValues), unpacked ((size_t) numValues);

            for (auto& value : values)
                value = (int16_t) random.nextInt ({ c.smallest, c.largest + 1 });

            if (numValues > 1)
            {
                values.front() = (int16_t) c.smallest;
                values.back() = (int16_t) c.largest;
            }

            // One byte more than it may use shows writing beyond the end.
            std::vector<uint8_t> packed ((size_t) packer.getByteAmount (numValues) + 1, 0xab);
            packer.compress (packed.data(), values.data(), numValues);
            packer.decompress (unpacked.data(), packed.data(), numValues);

            CHECK (packed.back() == 0xab);
            CHECK (unpacked == values);
        }
    }
}

TEST_CASE ("Packed bytes are laid out as files have them")
{
    struct Case { int bits; std::vector<int16_t> values; std::vector<uint8_t> bytes; };

    for (const auto& c : { Case { 1, { 1, 0, 1, 1, 0, 0, 0, 0, 1 }, { 0x0d, 0x01 } },
                           Case { 2, { 1, -1, 0, 1, -1 }, { 0x4d, 0x03 } },
                           Case { 4, { -7, 3, 7 }, { 0x3f, 0x07 } },
                           Case { 6, { -31, -30, -29, -28, -27, -26, -25, -24 }, { 0x10, 0x00, 0x10, 0x83, 0x87, 0x51 } },
                           Case { 8, { -1, 127 }, { 0xff, 0x7f } },
                           Case { 10, { -511, -510, -509, -508, -507, -506, -505, -504 }, { 0x00, 0x00, 0x08, 0x10, 0x01, 0x03, 0x50, 0x00, 0x07, 0x18 } },
                           Case { 12, { -2047, -2046, -2045, 2048 }, { 0x00, 0x00, 0x00, 0x01, 0xff, 0x2f } },
                           Case { 14, { -8191, -8190, -8189, -8188, -8187, -8186, -8185, 8192 },
                                  { 0x00, 0x00, 0x10, 0x00, 0x80, 0x00, 0x00, 0x03, 0x00, 0x10, 0x01, 0x50, 0xff, 0xbf } },
                           Case { 16, { -2, 258 }, { 0xfe, 0xff, 0x02, 0x01 } } })
    {
        CAPTURE (c.bits);
        std::vector<uint8_t> packed (c.bytes.size());
        packers[c.bits].compress (packed.data(), c.values.data(), (int) c.values.size());
        CHECK (packed == c.bytes);
    }
}

TEST_CASE ("A run needs as many bits as its largest sample")
{
    struct Case { std::vector<int16_t> values; int bits; };

    for (const auto& c : { Case { {}, 0 }, Case { { 0, 0 }, 0 }, Case { { 0, 1, 1 }, 1 }, Case { { 0, 1, -1 }, 2 },
                           Case { { -1 }, 2 }, Case { { 2 }, 3 }, Case { { -3 }, 3 }, Case { { 4 }, 4 }, Case { { 8, -1 }, 5 },
                           Case { { 8191 }, 14 }, Case { { -8192 }, 15 }, Case { { 16383 }, 15 }, Case { { -16384 }, 16 },
                           Case { { -32768 }, 16 }, Case { { 32767 }, 16 } })
        CHECK (getRequiredBits (c.values.data(), (int) c.values.size()) == c.bits);
}
