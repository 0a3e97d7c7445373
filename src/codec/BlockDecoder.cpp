#include "codec/BlockDecoder.h"
#include "codec/SubBlock.h"

namespace olac
{

static constexpr int maxShift = 8;

/** The part of a block that a call asks for, counted from the block's start. */
using Window = juce::Range<int>;
using Shifts = BlockDecoder::Shifts;

//==============================================================================
static void writeSamples (int16_t* dest, const int16_t* source, int numSamples, int) noexcept
{
    std::copy_n (source, numSamples, dest);
}

static void writeSamples (float* dest, const int16_t* source, int numSamples, int shift) noexcept
{
    if (shift == 0)
    {
        for (int i = 0; i < numSamples; ++i)
            dest[i] = (float) source[i] * (1.0f / 32767.0f);
    }
    else
    {
        const auto fullScale = 32767.0f * (float) (1 << shift);

        for (int i = 0; i < numSamples; ++i)
            dest[i] = (float) source[i] / fullScale;
    }
}

//==============================================================================
/** Decodes the channel blocks of one block, the right one after the left. Samples go to `dest`, where the window's first
    one has index 0. */
template <typename SampleType>
class ChannelBlockDecoder
{
public:
    ChannelBlockDecoder (std::span<const uint8_t> blockData, Window samplesToWrite) noexcept
        : bytes (blockData), window (samplesToWrite)
    {
    }

    /** A null destination skips the channel block. Damaged data gives silence, also for the channel that follows. */
    void decode (SampleType* dest, Shifts& shifts, bool hasShifts) noexcept
    {
        int position = 0;

        if (readPrefix (shifts, hasShifts))
        {
            while (position < samplesPerBlock)
            {
                const auto subBlock = SubBlock::parse (bytes, samplesPerBlock - position);

                if (! subBlock)
                {
                    bytes = {};
                    break;
                }

                if (dest != nullptr)
                    writeSubBlock (*subBlock, position, dest, shifts);

                if (subBlock->canBeReference())
                {
                    reference = subBlock;
                    referenceIsUnpacked = false;
                }

                position += subBlock->getNumSamples();
            }
        }

        if (dest != nullptr)
            silence (dest, { position, samplesPerBlock });
    }

private:
    bool readPrefix (Shifts& shifts, bool hasShifts) noexcept
    {
        const auto checkWordPosition = hasShifts ? shifts.size() : 0;
        const auto numBytes = checkWordPosition + 4;
        shifts = {};

        if (bytes.size() < numBytes)
            return false;

        std::copy_n (bytes.begin(), checkWordPosition, shifts.begin());
        bytes = bytes.subspan (numBytes);

        if (std::all_of (shifts.begin(), shifts.end(), [] (int shift) { return shift <= maxShift; }))
            return true;

        shifts = {};
        return false;
    }

    void writeSubBlock (const SubBlock& subBlock, int position, SampleType* dest, const Shifts& shifts) noexcept
    {
        const auto part = window.getIntersectionWith ({ position, position + subBlock.getNumSamples() });

        if (part.isEmpty())
            return;

        if (subBlock.isSilent())
        {
            silence (dest, part);
            return;
        }

        if constexpr (std::is_same_v<SampleType, int16_t>)
        {
            if (part.getLength() == subBlock.getNumSamples() && ! subBlock.isRelative())
            {
                subBlock.unpack (dest + (position - window.getStart()));
                return;
            }
        }

        subBlock.unpack (samples);

        if (subBlock.isRelative())
            addReference (subBlock.getNumSamples());

        for (auto start = part.getStart(); start < part.getEnd();)
        {
            const auto chunk = start / samplesPerChunk;
            const auto end = juce::jmin (part.getEnd(), (chunk + 1) * samplesPerChunk);

            writeSamples (dest + (start - window.getStart()), samples + (start - position), end - start, shifts[(size_t) chunk]);
            start = end;
        }
    }

    void addReference (int numSamples) noexcept
    {
        if (! referenceIsUnpacked)
        {
            std::fill (std::begin (referenceSamples), std::end (referenceSamples), int16_t {});

            if (reference)
                reference->unpack (referenceSamples);

            referenceIsUnpacked = true;
        }

        for (int i = 0; i < numSamples; ++i)
            samples[i] = (int16_t) (samples[i] + referenceSamples[i]);
    }

    void silence (SampleType* dest, juce::Range<int> positions) noexcept
    {
        const auto part = window.getIntersectionWith (positions);

        if (! part.isEmpty())
            std::fill_n (dest + (part.getStart() - window.getStart()), part.getLength(), SampleType {});
    }

    std::span<const uint8_t> bytes;
    const Window window;

    int16_t samples[samplesPerBlock];

    // Only relative sub-blocks need these samples, so they are unpacked when one comes.
    std::optional<SubBlock> reference;
    bool referenceIsUnpacked = false;
    int16_t referenceSamples[samplesPerBlock];
};

//==============================================================================
BlockDecoder::BlockDecoder (const FileHeader& h, ByteSource& s) noexcept
    : header (h), source (s)
{
}

void BlockDecoder::readIntoDestination (int* const* dest, int numDestChannels, int destOffset, juce::int64 startSample, int numSamples) const
{
    Channels<float> channels {};

    for (int i = 0; i < juce::jmin (2, numDestChannels); ++i)
        if (dest[i] != nullptr)
            channels[(size_t) i] = reinterpret_cast<float*> (dest[i]) + destOffset;

    read<float> (channels, startSample, numSamples, [] (auto...) {});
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
    target.normalisedRanges.remove (targetStart, targetStart + numSamples);

    read<int16_t> ({ target.getFixedSamples (0, targetStart), isStereo ? target.getFixedSamples (1, targetStart) : nullptr },
                   startSample, numSamples, [&] (int offset, Window window, const Shifts& left, const Shifts& right)
    {
        for (int chunk = 0; chunk < chunksPerBlock; ++chunk)
        {
            const auto part = window.getIntersectionWith ({ chunk * samplesPerChunk, (chunk + 1) * samplesPerChunk })
                                + targetStart + offset - window.getStart();
            const auto rightShift = target.singleChannelData ? uint8_t {} : right[(size_t) chunk];
            target.normalisedRanges.add ({ left[(size_t) chunk], rightShift, part.getStart(), part.getEnd() });
        }
    });
}

template <typename SampleType, typename ShiftsCallback>
void BlockDecoder::read (Channels<SampleType> dest, juce::int64 startSample, int numSamples, ShiftsCallback&& blockDone) const
{
    const auto silence = [&] (juce::int64 start, juce::int64 end)
    {
        for (auto* channel : dest)
            if (channel != nullptr && start < end)
                std::fill (channel + start, channel + end, SampleType {});
    };

    // What the file holds of the request, counted from the request's start
    const auto available = juce::Range<juce::int64> (0, numSamples)
                               .getIntersectionWith (juce::Range<juce::int64> (0, header.getNumFrames()) - startSample);

    if (available.isEmpty())
    {
        silence (0, numSamples);
        return;
    }

    silence (0, available.getStart());
    silence (available.getEnd(), numSamples);

    for (auto offset = available.getStart(); offset < available.getEnd();)
    {
        const auto position = startSample + offset;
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
            Shifts left {}, right {};
            const Window window (positionInBlock, positionInBlock + length);
            readBlock (blockDest, position / samplesPerBlock, window, left, right);
            blockDone ((int) offset, window, left, right);
        }

        offset += length;
    }
}

template <typename SampleType>
void BlockDecoder::readBlock (Channels<SampleType> dest, juce::int64 blockIndex, Window window, Shifts& left, Shifts& right) const
{
    ChannelBlockDecoder<SampleType> decoder (getBlockData (blockIndex), window);
    decoder.decode (dest[0], left, header.hasNormalisation());

    if (dest[1] == nullptr)
        return;

    if (header.numChannels == 2)
    {
        decoder.decode (dest[1], right, header.hasNormalisation());
    }
    else
    {
        std::copy_n (dest[0], window.getLength(), dest[1]);
        right = left;
    }
}

template <typename SampleType>
void BlockDecoder::readUncompressed (Channels<SampleType> dest, juce::int64 startSample, int numSamples) const
{
    constexpr auto isFloat = std::is_same_v<SampleType, float>;
    const auto bytes = source.getBytes (header.headerSize + startSample * header.getBytesPerFrame(),
                                        (size_t) (numSamples * header.getBytesPerFrame()));

    for (int channel = 0; channel < 2; ++channel)
    {
        if (dest[(size_t) channel] == nullptr)
            continue;

        const auto firstByte = (size_t) juce::jmin (channel, header.numChannels - 1) * 2;

        for (int i = 0; i < numSamples; ++i)
        {
            const auto index = firstByte + (size_t) (i * header.getBytesPerFrame());
            const auto value = index + 1 < bytes.size() ? (int16_t) (bytes[index] | bytes[index + 1] << 8) : int16_t {};
            dest[(size_t) channel][i] = isFloat ? (SampleType) ((float) value * (1.0f / 32768.0f)) : (SampleType) value;
        }
    }
}

/** More than any block takes up, even when each sample has a sub-block of its own. */
static constexpr juce::int64 maxBytesPerBlock = 2 * (8 + samplesPerBlock * 5);

std::span<const uint8_t> BlockDecoder::getBlockData (juce::int64 blockIndex) const
{
    const auto start = header.getBlockPosition (blockIndex);
    const auto size = header.getBlockPosition (blockIndex + 1) - start;
    return source.getBytes (start, (size_t) std::clamp<juce::int64> (size, 0, maxBytesPerBlock));
}

} // namespace olac
