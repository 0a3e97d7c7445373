#include "codec/OrvaLosslessAudioFormatReader.h"

namespace olac
{

/** The header is read number by number, which a slow disk gets as one question. */
static FileHeader readHeader (juce::InputStream& stream)
{
    juce::BufferedInputStream buffered (stream, 4096);
    return FileHeader (buffered);
}

OrvaLosslessAudioFormatReader::OrvaLosslessAudioFormatReader (juce::InputStream* stream)
    : juce::AudioFormatReader (stream, "OLAC"),
      header (readHeader (*stream)),
      source (*stream),
      decoder (header, source)
{
    sampleRate = header.sampleRate;
    bitsPerSample = (unsigned int) header.bitsPerSample;
    numChannels = (unsigned int) header.numChannels;
    lengthInSamples = header.getNumFrames();
    usesFloatingPointData = true;
}

bool OrvaLosslessAudioFormatReader::readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                                                 juce::int64 startSampleInFile, int numSamples)
{
    decoder.readIntoDestination (destChannels, numDestChannels, startOffsetInDestBuffer, startSampleInFile, numSamples);
    return true;
}

} // namespace olac
