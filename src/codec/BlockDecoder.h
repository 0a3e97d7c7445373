#pragma once

#include "codec/ByteSource.h"
#include "codec/ChannelBlockDecoder.h"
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
    void decode (SampleBuffer& target, int targetStart, juce::int64 startSample, int numSamples) const;

    /** Fills channels of floats for JUCE, which hands them on as pointers to int. Null pointers are left out; channels
        that the file doesn't have are silent. */
    void readIntoDestination (int* const* dest, int numDestChannels, int destOffset, juce::int64 startSample, int numSamples) const;

    /** Whether the file goes on to the end of the last block that its header names. */
    bool hasAllBlocks() const;

private:
    template <typename SampleType>
    using Channels = std::array<SampleType*, 2>;    // null where a channel isn't wanted
    using BlockShifts = std::array<Shifts, 2>;

    template <typename SampleType, typename ShiftsCallback>
    void read (Channels<SampleType> dest, juce::int64 startSample, int numSamples, ShiftsCallback&& blockDone) const;

    template <typename SampleType>
    BlockShifts readBlock (Channels<SampleType> dest, juce::int64 blockIndex, juce::Range<int> window) const;

    template <typename SampleType>
    void readUncompressed (Channels<SampleType> dest, juce::int64 startSample, int numSamples) const;

    std::span<const uint8_t> getBlockData (juce::int64 blockIndex, ByteSource::Room&) const;

    const FileHeader& header;
    ByteSource& source;
};

} // namespace olac
