#pragma once

#include "codec/FileHeader.h"
#include "codec/SubBlock.h"

namespace olac
{

/** How many bits the samples of each chunk of a block are scaled up, 0 to 8. */
using Shifts = std::array<uint8_t, chunksPerBlock>;

/** 16-bit samples stay as they are stored. */
inline void writeSamples (int16_t* dest, const int16_t* source, int numSamples, int) noexcept
{
    std::copy_n (source, numSamples, dest);
}

/** Floats have their scaling taken out. */
inline void writeSamples (float* dest, const int16_t* source, int numSamples, int shift) noexcept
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

/** Decodes the channel blocks of one block, the right one after the left. Of each, the samples inside a window are written,
    the first of them to the start of the destination. */
template <typename SampleType>
class ChannelBlockDecoder
{
public:
    ChannelBlockDecoder (std::span<const uint8_t> blockData, juce::Range<int> samplesToWrite) noexcept
        : bytes (blockData), window (samplesToWrite)
    {
    }

    /** Decodes the next channel block; a null destination skips it. Gives the scaling of its chunks where the file has one.
        Damaged data gives silence, also for the channel that follows, since nobody knows where that one begins. */
    Shifts decode (SampleType* dest, bool hasShifts) noexcept
    {
        Shifts shifts {};
        const auto numDecoded = readPrefix (shifts, hasShifts) ? decodeSubBlocks (dest, shifts) : 0;

        if (numDecoded < samplesPerBlock)
        {
            damaged = true;
            bytes = {};
            silence (dest, { numDecoded, samplesPerBlock });
        }

        return shifts;
    }

    bool wasDamaged() const noexcept    { return damaged; }

private:
    /** Gives the number of samples before the end or the first damage. */
    int decodeSubBlocks (SampleType* dest, const Shifts& shifts) noexcept
    {
        int position = 0;

        while (position < samplesPerBlock)
        {
            const auto subBlock = SubBlock::parse (bytes, samplesPerBlock - position);

            if (! subBlock)
                break;

            writeSubBlock (*subBlock, position, dest, shifts);

            if (subBlock->canBeReference())
            {
                reference = subBlock;
                referenceIsUnpacked = false;
            }

            position += subBlock->getNumSamples();
        }

        return position;
    }

    bool readPrefix (Shifts& shifts, bool hasShifts) noexcept
    {
        const auto checkWordPosition = hasShifts ? shifts.size() : 0;
        const auto numBytes = checkWordPosition + 4;

        if (bytes.size() < numBytes)
            return false;

        std::copy_n (bytes.begin(), checkWordPosition, shifts.begin());
        bytes = bytes.subspan (numBytes);

        if (std::all_of (shifts.begin(), shifts.end(), [] (int shift) { return shift <= 8; }))
            return true;

        shifts = {};
        return false;
    }

    void writeSubBlock (const SubBlock& subBlock, int position, SampleType* dest, const Shifts& shifts) noexcept
    {
        const auto part = window.getIntersectionWith ({ position, position + subBlock.getNumSamples() });

        if (dest == nullptr || part.isEmpty())
            return;

        if (subBlock.isSilent())
        {
            silence (dest, part);
            return;
        }

        if constexpr (std::is_same_v<SampleType, int16_t>)
        {
            // Nothing is left to do with these samples, so they needn't pass through memory of our own.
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

        if (dest != nullptr && ! part.isEmpty())
            std::fill_n (dest + (part.getStart() - window.getStart()), part.getLength(), SampleType {});
    }

    std::span<const uint8_t> bytes;
    const juce::Range<int> window;
    bool damaged = false;

    int16_t samples[samplesPerBlock];

    // Only relative sub-blocks need these samples, so they are unpacked when one comes.
    std::optional<SubBlock> reference;
    bool referenceIsUnpacked = false;
    int16_t referenceSamples[samplesPerBlock];
};

} // namespace olac
