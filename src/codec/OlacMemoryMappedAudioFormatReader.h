#pragma once

#include "codec/OrvaLosslessAudioFormatReader.h"

namespace olac
{

/** Reads an OLAC file from several threads at the same time. Made by OrvaLosslessAudioFormat.

    Map a range before reading, as with all readers of this kind. In truth each block is read when it is needed: users copy
    new samples over old ones, and a map of a file that shrinks ends the program. */
class OlacMemoryMappedAudioFormatReader : public juce::MemoryMappedAudioFormatReader
{
public:
    OlacMemoryMappedAudioFormatReader (const juce::File& file, const OrvaLosslessAudioFormatReader& details);

    /** Offers the given samples, in place of those before; for samples beyond the end, the whole file. False when there are none. */
    bool mapSectionOfFile (juce::Range<juce::int64> samplesToMap) override;

    /** Gives false when the disk fails, or, and then it touches nothing, when one of the samples isn't mapped. What lies beyond the file
        is silent. */
    bool readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                      juce::int64 startSampleInFile, int numSamples) override;

    /** Single samples can't be read: always 0. */
    void getSample (juce::int64 sampleIndex, float* result) const noexcept override;

    const FileHeader& getHeader() const noexcept        { return header; }
    const BlockDecoder& getDecoder() const noexcept     { return decoder; }

private:
    const FileHeader header;
    FileByteSource source;
    BlockDecoder decoder;
};

} // namespace olac
