#include "codec/OrvaLosslessAudioFormatReader.h"

namespace olac
{

OrvaLosslessAudioFormatReader::OrvaLosslessAudioFormatReader (juce::InputStream* stream)
    : juce::AudioFormatReader (stream, "OLAC"),
      header (*stream),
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
