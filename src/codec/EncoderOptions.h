#pragma once

#include <cstdint>

namespace olac
{

/** How a writer encodes. Set them before the first write. */
struct EncoderOptions
{
    enum class Normalisation : uint8_t
    {
        off = 0,
        perChunk = 2        // quiet chunks are stored scaled up and keep more of the precision of their source
    };

    bool compress = true;                       // false writes plain 16-bit samples
    int subBlockWidth = 1024;                   // samples that are packed together; a power of two from 4 to 4096
    Normalisation normalisation = Normalisation::off;
    int normalisationThreshold = 4;             // the smallest scaling, in bits, that is worth it
    int wholeBlockBitLimit = 4;                 // blocks that need no more bits are packed without interpolation
    bool interpolate = true;                    // lets a sub-block store every fourth sample and what lies between as residuals
};

} // namespace olac
