#include "codec/OlacMemoryMappedAudioFormatReader.h"

namespace olac
{

/** Where the uncompressed formats have their samples; JUCE's base maps them itself. */
static constexpr int startOfUncompressedData = 1;

OlacMemoryMappedAudioFormatReader::OlacMemoryMappedAudioFormatReader (const juce::File& fileToRead, const OrvaLosslessAudioFormatReader& details)
    : juce::MemoryMappedAudioFormatReader (fileToRead, details, startOfUncompressedData, details.getHeader().fileSize - startOfUncompressedData,
                                           juce::jmax (1, details.getHeader().getBytesPerFrame())),
      header (details.getHeader()),
      decoder (header, source)
{
}

bool OlacMemoryMappedAudioFormatReader::mapSectionOfFile (juce::Range<juce::int64> samplesToMap)
{
    source = MemoryByteSource();
    map.reset();
    mappedSection = {};

    if (header.isOldFormat())
        juce::MemoryMappedAudioFormatReader::mapSectionOfFile (samplesToMap);
    else
        mapBlocks (samplesToMap);

    if (map != nullptr)
        source = MemoryByteSource (map->getData(), map->getRange());

    return map != nullptr;
}

void OlacMemoryMappedAudioFormatReader::mapBlocks (juce::Range<juce::int64> samples)
{
    auto firstBlock = std::max<juce::int64> (0, samples.getStart()) / samplesPerBlock;
    const auto endBlock = std::min<juce::int64> (header.getNumBlocks(), samples.getEnd() / samplesPerBlock + 1);

    // Samples beyond the end of the file have no block: the whole file is mapped for them.
    if (firstBlock >= endBlock)
        firstBlock = 0;

    const juce::Range<juce::int64> bytes (header.getBlockPosition (firstBlock), header.getBlockPosition (endBlock));

    if (bytes.isEmpty())
        return;

    map = std::make_unique<juce::MemoryMappedFile> (file, bytes, juce::MemoryMappedFile::readOnly);

    if (map->getData() != nullptr)
        mappedSection = { firstBlock * samplesPerBlock, endBlock * samplesPerBlock };
    else
        map.reset();
}

bool OlacMemoryMappedAudioFormatReader::readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                                                     juce::int64 startSampleInFile, int numSamples)
{
    const auto samplesInFile = juce::Range<juce::int64> (startSampleInFile, startSampleInFile + numSamples)
                                   .getIntersectionWith ({ 0, lengthInSamples });

    if (map == nullptr || ! (samplesInFile.isEmpty() || mappedSection.contains (samplesInFile)))
        return false;

    decoder.readIntoDestination (destChannels, numDestChannels, startOffsetInDestBuffer, startSampleInFile, numSamples);
    return true;
}

void OlacMemoryMappedAudioFormatReader::getSample (juce::int64, float* result) const noexcept
{
    std::fill_n (result, numChannels, 0.0f);
}

} // namespace olac
