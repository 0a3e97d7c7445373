#pragma once

#include "codec/ByteSource.h"
#include "codec/FileHeader.h"
#include "codec/SampleBuffer.h"

namespace olac
{

/** Turns the bytes of an OLAC file into samples, from any position on.

    It keeps nothing from one call to the next, so it serves as many threads at once as its source does. Damaged blocks
    and positions outside the file give silence. */
class BlockDecoder
{
public:
    BlockDecoder (const FileHeader& header, ByteSource& source) noexcept;

    /** Fills a part of a buffer with the samples of the file from `startSample` on, in the buffer's own storage mode.
        A mono file fills both channels of a stereo buffer; of a stereo file a mono buffer gets the left channel. */
    void decode (SampleBuffer& target, int targetStart, int64_t startSample, int numSamples) const;

    /** The same for up to two float channels; null pointers are left out. */
    void decode (float* const* dest, int numDestChannels, int64_t startSample, int numSamples) const;

private:
    const FileHeader& header;
    ByteSource& source;
};

} // namespace olac
