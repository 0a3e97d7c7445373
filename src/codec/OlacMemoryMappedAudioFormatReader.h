#pragma once

#include "codec/OrvaLosslessAudioFormatReader.h"

namespace olac
{

/** Reads an OLAC file through a memory map, without system calls. Made by OrvaLosslessAudioFormat.

    Map a range before reading. Once it is mapped, several threads may read at the same time.
    A file that shrinks while it is mapped ends the program: replace sample files only by renaming a finished one. */
class OlacMemoryMappedAudioFormatReader : public juce::MemoryMappedAudioFormatReader
{
public:
    OlacMemoryMappedAudioFormatReader (const juce::File& file, const OrvaLosslessAudioFormatReader& details);

    /** Maps the blocks that hold the given samples, in place of what was mapped before. False when there are none. */
    bool mapSectionOfFile (juce::Range<juce::int64> samplesToMap) override;

    /** Gives false, and touches nothing, when one of the samples isn't mapped. What lies beyond the file is silent. */
    bool readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                      juce::int64 startSampleInFile, int numSamples) override;

    /** Single samples can't be read: always 0. */
    void getSample (juce::int64 sampleIndex, float* result) const noexcept override;

    const BlockDecoder& getDecoder() const noexcept     { return decoder; }

private:
    void mapBlocks (juce::Range<juce::int64> samples);

    const FileHeader header;
    MemoryByteSource source;
    BlockDecoder decoder;
};

} // namespace olac
