#include "codec/OlacMemoryMappedAudioFormatReader.h"

namespace olac
{

/** In files without compression the samples begin behind the first byte. */
static constexpr int startOfUncompressedData = 1;

OlacMemoryMappedAudioFormatReader::OlacMemoryMappedAudioFormatReader (const juce::File& fileToRead, const OrvaLosslessAudioFormatReader& details)
    : juce::MemoryMappedAudioFormatReader (fileToRead, details, startOfUncompressedData, details.getHeader().fileSize - startOfUncompressedData,
                                           juce::jmax (1, details.getHeader().getBytesPerFrame())),
      header (details.getHeader()),
      source (fileToRead),
      decoder (header, source)
{
}

bool OlacMemoryMappedAudioFormatReader::mapSectionOfFile (juce::Range<juce::int64> samplesToMap)
{
    const juce::Range<juce::int64> wholeFile (0, lengthInSamples);
    const auto samplesInFile = samplesToMap.getIntersectionWith (wholeFile);

    mappedSection = ! source.isOpen() ? juce::Range<juce::int64>() : samplesInFile.isEmpty() ? wholeFile : samplesInFile;
    return ! mappedSection.isEmpty();
}

bool OlacMemoryMappedAudioFormatReader::readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                                                     juce::int64 startSampleInFile, int numSamples)
{
    const auto samplesInFile = juce::Range<juce::int64> (startSampleInFile, startSampleInFile + numSamples)
                                   .getIntersectionWith ({ 0, lengthInSamples });

    if (mappedSection.isEmpty() || ! (samplesInFile.isEmpty() || mappedSection.contains (samplesInFile)))
        return false;

    try
    {
        decoder.readIntoDestination (destChannels, numDestChannels, startOffsetInDestBuffer, startSampleInFile, numSamples);
        return true;
    }
    catch (const ReadError&)
    {
        return false;
    }
}

void OlacMemoryMappedAudioFormatReader::getSample (juce::int64, float* result) const noexcept
{
    std::fill_n (result, numChannels, 0.0f);
}

} // namespace olac
