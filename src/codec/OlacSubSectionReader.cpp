#include "codec/OlacSubSectionReader.h"

namespace olac
{

OlacSubSectionReader::OlacSubSectionReader (OrvaLosslessAudioFormatReader& reader, juce::int64 startSample, juce::int64 length)
    : OlacSubSectionReader (reader, reader.getDecoder(), startSample, length)
{
}

OlacSubSectionReader::OlacSubSectionReader (OlacMemoryMappedAudioFormatReader& reader, juce::int64 startSample, juce::int64 length)
    : OlacSubSectionReader (reader, reader.getDecoder(), startSample, length)
{
}

OlacSubSectionReader::OlacSubSectionReader (juce::AudioFormatReader& reader, const BlockDecoder& blockDecoder,
                                            juce::int64 startSample, juce::int64 length)
    : juce::AudioFormatReader (nullptr, reader.getFormatName()),
      source (reader),
      decoder (blockDecoder),
      sectionStart (std::clamp<juce::int64> (startSample, 0, reader.lengthInSamples))
{
    sampleRate = reader.sampleRate;
    bitsPerSample = reader.bitsPerSample;
    numChannels = reader.numChannels;
    usesFloatingPointData = reader.usesFloatingPointData;
    lengthInSamples = std::clamp<juce::int64> (length, 0, reader.lengthInSamples - sectionStart);
}

void OlacSubSectionReader::readIntoBuffer (SampleBuffer& target, int targetStart, int numSamples, juce::int64 startSampleInSection) const
{
    const auto available = juce::Range<juce::int64> (0, numSamples)
                               .getIntersectionWith (juce::Range<juce::int64> (0, lengthInSamples) - startSampleInSection);

    if (available.getLength() < numSamples)
        target.clear (targetStart, numSamples);

    if (! available.isEmpty())
        decoder.decode (target, targetStart + (int) available.getStart(),
                        sectionStart + startSampleInSection + available.getStart(), (int) available.getLength());
}

bool OlacSubSectionReader::readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                                        juce::int64 startSampleInFile, int numSamples)
{
    clearSamplesBeyondAvailableLength (destChannels, numDestChannels, startOffsetInDestBuffer,
                                       startSampleInFile, numSamples, lengthInSamples);

    return numSamples <= 0 || source.readSamples (destChannels, numDestChannels, startOffsetInDestBuffer,
                                                  sectionStart + startSampleInFile, numSamples);
}

void OlacSubSectionReader::readMaxLevels (juce::int64 startSample, juce::int64 numSamples, juce::Range<float>* results, int numChannelsToRead)
{
    const auto start = std::clamp<juce::int64> (startSample, 0, lengthInSamples);
    source.readMaxLevels (sectionStart + start, std::clamp<juce::int64> (numSamples, 0, lengthInSamples - start), results, numChannelsToRead);
}

} // namespace olac
