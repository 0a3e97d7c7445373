/*
 * Reads any stretch of a file as floats or 16-bit samples. Both public ways in lead to read, which
 * zeroes what lies outside the file and cuts the rest at block borders. Each piece goes to
 * readBlock or, for the old format, to readUncompressed. The shifts of each decoded block come
 * back through a callback, with which decode keeps the buffer's normalised ranges in step with its
 * samples.
 */
#include "codec/BlockDecoder.h"

namespace olac
{

// Header and source are kept by reference and must outlive the decoder.
BlockDecoder::BlockDecoder (const FileHeader& h, ByteSource& s) noexcept
    : header (h), source (s)
{
}

void BlockDecoder::readIntoDestination (int* const* dest, int numDestChannels, int destOffset, juce::int64 startSample, int numSamples) const
{
    Channels<float> channels {};

    for (int i = 0; i < juce::jmin (header.numChannels, numDestChannels); ++i)
        if (dest[i] != nullptr)
            channels[(size_t) i] = reinterpret_cast<float*> (dest[i]) + destOffset;

    // Only fixed-point buffers record shifts, so the callback drops them.
    read<float> (channels, startSample, numSamples, [] (auto...) {});

    // An int 0 has the same bits as 0.0f, so the channels can be cleared through the int pointers.
    for (int i = header.numChannels; i < numDestChannels; ++i)
        if (dest[i] != nullptr)
            std::fill_n (dest[i] + destOffset, juce::jmax (0, numSamples), 0);
}

void BlockDecoder::decode (SampleBuffer& target, int targetStart, juce::int64 startSample, int numSamples) const
{
    if (numSamples <= 0 || ! target.hasSamples())
        return;

    jassert (targetStart >= 0 && targetStart + numSamples <= target.getNumSamples());
    const auto isStereo = target.getNumChannels() > 1;

    if (target.isFloatingPoint())
    {
        read<float> ({ target.getFloatSamples (0, targetStart), isStereo ? target.getFloatSamples (1, targetStart) : nullptr },
                     startSample, numSamples, [] (auto...) {});
        return;
    }

    target.prepareNormalisation();
    // The old ranges describe samples that are about to be overwritten. Silence and old-format
    // files add no new ones, so their part stays without ranges.
    target.normalisedRanges.remove (targetStart, targetStart + numSamples);

    read<int16_t> ({ target.getFixedSamples (0, targetStart), isStereo ? target.getFixedSamples (1, targetStart) : nullptr },
                   startSample, numSamples, [&] (int positionOfBlock, juce::Range<int> window, const BlockShifts& shifts)
    {
        for (int chunk = 0; chunk < chunksPerBlock; ++chunk)
        {
            // Chunks count from the start of the block, which may lie before the request: if
            // reading starts 100 samples into a block, positionOfBlock is -100 and sample 100
            // lands on targetStart. Chunks outside the window give empty ranges.
            const auto part = window.getIntersectionWith ({ chunk * samplesPerChunk, (chunk + 1) * samplesPerChunk }) + targetStart + positionOfBlock;
            const auto left = shifts[0][(size_t) chunk], right = shifts[1][(size_t) chunk];
            target.normalisedRanges.add ({ left, target.singleChannelData ? uint8_t {} : right, part.getStart(), part.getEnd() });
        }
    });
}

template <typename SampleType, typename ShiftsCallback>
void BlockDecoder::read (Channels<SampleType> dest, juce::int64 startSample, int numSamples, ShiftsCallback&& blockDone) const
{
    const auto silence = [&] (juce::int64 start, juce::int64 end)
    {
        // A negative numSamples arrives here as an end below the start, with which std::fill would
        // run out of bounds.
        for (auto* channel : dest)
            if (channel != nullptr && start < end)
                std::fill (channel + start, channel + end, SampleType {});
    };

    // The part of the request that the file holds, counted from the request's start
    const auto available = juce::Range<juce::int64> (0, numSamples)
                               .getIntersectionWith (juce::Range<juce::int64> (0, header.getNumFrames()) - startSample);

    if (available.isEmpty())
    {
        silence (0, numSamples);
        return;
    }

    // With startSample -10, 50 samples wanted and 30 frames in the file, available is 10 to 40, so
    // the first and last ten are zeroed.
    silence (0, available.getStart());
    silence (available.getEnd(), numSamples);

    for (auto offset = available.getStart(); offset < available.getEnd();)
    {
        const auto position = startSample + offset;
        // Never negative, since available begins inside the file.
        const auto positionInBlock = (int) (position % samplesPerBlock);
        const auto length = (int) std::min<juce::int64> (samplesPerBlock - positionInBlock, available.getEnd() - offset);
        const Channels<SampleType> blockDest { dest[0] != nullptr ? dest[0] + offset : nullptr,
                                               dest[1] != nullptr ? dest[1] + offset : nullptr };

        if (header.isOldFormat())
        {
            readUncompressed (blockDest, position, length);
        }
        else
        {
            const juce::Range<int> window (positionInBlock, positionInBlock + length);
            // readBlock is an argument, so the samples are in place before the callback runs.
            blockDone ((int) offset - positionInBlock, window, readBlock (blockDest, position / samplesPerBlock, window));
        }

        offset += length;
    }
}

template <typename SampleType>
BlockDecoder::BlockShifts BlockDecoder::readBlock (Channels<SampleType> dest, juce::int64 blockIndex, juce::Range<int> window) const
{
    // The data may lie in the room, so the room has to live as long as the decoder.
    ByteSource::Room room;
    ChannelBlockDecoder<SampleType> decoder (getBlockData (blockIndex, room), window);
    // The channels follow each other in the data, so the left one is decoded first even when its
    // pointer is null.
    const auto left = decoder.decode (dest[0], header.hasNormalisation());

    if (dest[1] == nullptr)
        return { left, {} };

    if (header.numChannels == 2)
        return { left, decoder.decode (dest[1], header.hasNormalisation()) };

    // Only decode gets here, with a mono file and a stereo buffer; readIntoDestination leaves the
    // second pointer null for mono files.
    std::copy_n (dest[0], window.getLength(), dest[1]);
    return { left, left };
}

template <typename SampleType>
void BlockDecoder::readUncompressed (Channels<SampleType> dest, juce::int64 startSample, int numSamples) const
{
    constexpr auto isFloat = std::is_same_v<SampleType, float>;
    ByteSource::Room room;
    const auto bytes = source.getBytes (header.headerSize + startSample * header.getBytesPerFrame(),
                                        (size_t) (numSamples * header.getBytesPerFrame()), room);

    for (int channel = 0; channel < 2; ++channel)
    {
        if (dest[(size_t) channel] == nullptr)
            continue;

        // For a mono file both channels start at byte 0; in a stereo file the right one starts at
        // byte 2.
        const auto firstByte = (size_t) juce::jmin (channel, header.numChannels - 1) * 2;

        for (int i = 0; i < numSamples; ++i)
        {
            const auto index = firstByte + (size_t) (i * header.getBytesPerFrame());
            // Low byte first: 0x00, 0x80 gives -32768, or -1.0 as a float. Samples past the end of
            // the data become 0.
            const auto value = index + 1 < bytes.size() ? (int16_t) (bytes[index] | bytes[index + 1] << 8) : int16_t {};
            dest[(size_t) channel][i] = isFloat ? (SampleType) ((float) value * (1.0f / 32768.0f)) : (SampleType) value;
        }
    }
}

bool BlockDecoder::hasAllBlocks() const
{
    if (header.isOldFormat() || header.getNumBlocks() == 0)
        return header.getNumFrames() > 0;

    ByteSource::Room room;
    // The empty window and null destinations make this a pass without output. Only the last block
    // is examined, so damage in earlier ones doesn't show.
    ChannelBlockDecoder<int16_t> decoder (getBlockData (header.getNumBlocks() - 1, room), {});

    for (int i = 0; i < header.numChannels; ++i)
        decoder.decode (nullptr, header.hasNormalisation());

    return header.numChannels > 0 && ! decoder.wasDamaged();
}

std::span<const uint8_t> BlockDecoder::getBlockData (juce::int64 blockIndex, ByteSource::Room& room) const
{
    // Even when each sample has a sub-block of its own
    static_assert (std::tuple_size_v<ByteSource::Room> >= 2 * (8 + samplesPerBlock * 5));

    const auto start = header.getBlockPosition (blockIndex);
    // The last block needs a position after it too. Positions that run backwards give size 0, and
    // the room limits the largest.
    const auto size = header.getBlockPosition (blockIndex + 1) - start;
    return source.getBytes (start, (size_t) std::clamp<juce::int64> (size, 0, (juce::int64) room.size()), room);
}

} // namespace olac
