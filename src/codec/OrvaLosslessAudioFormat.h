#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

namespace olac
{

/** The lossless sample codec as a JUCE format: ".olac" files, and the channel files ".ch1", ".ch2" ... of monoliths.
    Readers and writers are independent of the object that made them. */
class OrvaLosslessAudioFormat : public juce::AudioFormat
{
public:
    OrvaLosslessAudioFormat();

    bool canHandleFile (const juce::File& file) override;
    juce::Array<int> getPossibleSampleRates() override;
    juce::Array<int> getPossibleBitDepths() override;
    bool canDoStereo() override         { return true; }
    bool canDoMono() override           { return true; }
    bool isCompressed() override        { return true; }
    juce::StringArray getQualityOptions() override;

    /** Never fails: what isn't an OLAC file gives a reader without channels and with length 0. */
    juce::AudioFormatReader* createReaderFor (juce::InputStream* source, bool deleteStreamIfOpeningFails) override;

    /** Both give an OlacMemoryMappedAudioFormatReader; map a range of it before reading. */
    juce::MemoryMappedAudioFormatReader* createMemoryMappedReader (const juce::File& file) override;
    juce::MemoryMappedAudioFormatReader* createMemoryMappedReader (juce::FileInputStream* source) override;

    /** Gives an OrvaLosslessAudioFormatWriter, which always writes 16 bits per sample. */
    juce::AudioFormatWriter* createWriterFor (juce::OutputStream* output, double sampleRate, unsigned int numberOfChannels,
                                              int bitsPerSample, const juce::StringPairArray& metadataValues,
                                              int qualityOptionIndex) override;
    using juce::AudioFormat::createWriterFor;
};

} // namespace olac
