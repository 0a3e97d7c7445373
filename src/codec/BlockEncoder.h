#pragma once

#include "codec/EncoderOptions.h"
#include "codec/FileHeader.h"

namespace olac
{

/** Turns float samples into the channel blocks of a file. */
class BlockEncoder
{
public:
    /** Appends one channel block. Only the last block of a file may have fewer than 4096 samples; silence fills it up. */
    void encodeBlock (const float* samples, int numSamples, const EncoderOptions& options, juce::Random& random);

    const std::vector<uint8_t>& getData() const noexcept    { return data; }
    void clearData() noexcept                               { data.clear(); }

private:
    void convertToFixed (const float* source, int numSamples, const EncoderOptions& options);
    void normaliseChunk (const float* source, int firstSample, int numSamples, const EncoderOptions& options);

    void writeFullBlock (const EncoderOptions& options);
    void writeLastBlock (int numSamples, int subBlockWidth);
    void writeDirectSubBlock (const int16_t* source, int numSamples);
    void writeSmallestSubBlock (const int16_t* source, int numSamples);

    void writeSubBlockHeader (int type, int value);
    void pack (const int16_t* source, int numSamples, int width);

    std::vector<uint8_t> data;
    int16_t samples[samplesPerBlock];
    std::array<uint8_t, chunksPerBlock> shifts;
};

} // namespace olac
