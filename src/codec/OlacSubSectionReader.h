#pragma once

#include "codec/OlacMemoryMappedAudioFormatReader.h"
#include "codec/OrvaLosslessAudioFormatReader.h"

namespace olac
{

/** Reads one sample of a monolith: a range of another OLAC reader, which must outlive this one. */
class OlacSubSectionReader : public juce::AudioFormatReader
{
public:
    /** The section ends where the source ends, should that come first. */
    OlacSubSectionReader (OrvaLosslessAudioFormatReader& source, juce::int64 startSample, juce::int64 length);
    OlacSubSectionReader (OlacMemoryMappedAudioFormatReader& source, juce::int64 startSample, juce::int64 length);

    /** Fills a part of a buffer in the buffer's own storage mode, floats or 16 bit, with the scaling that belongs to it.
        Positions outside the section give silence. This is the way to stream: it allocates nothing once
        `SampleBuffer::prepareNormalisation` has been called. Throws a ReadError when the disk fails. */
    void readIntoBuffer (SampleBuffer& target, int targetStart, int numSamples, juce::int64 startSampleInSection) const;

    bool readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                      juce::int64 startSampleInFile, int numSamples) override;

    void readMaxLevels (juce::int64 startSample, juce::int64 numSamples,
                        juce::Range<float>* results, int numChannelsToRead) override;
    using juce::AudioFormatReader::readMaxLevels;

private:
    OlacSubSectionReader (juce::AudioFormatReader& source, const BlockDecoder& decoder, juce::int64 startSample, juce::int64 length);

    juce::AudioFormatReader& source;
    const BlockDecoder& decoder;
    const juce::int64 sectionStart;
};

} // namespace olac
