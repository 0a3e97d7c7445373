#pragma once

#include "codec/BlockEncoder.h"
#include <juce_audio_formats/juce_audio_formats.h>

namespace olac
{

/** Writes an OLAC file. The table of blocks at its start is known only at the end, so nothing reaches the output before
    `flush`, or the destructor, completes the file; after that it takes no more samples. One thread at a time.

    The same samples always give the same bytes. */
class OrvaLosslessAudioFormatWriter : public juce::AudioFormatWriter
{
public:
    /** Takes the output over. A sample rate that the format can't hold is written as 44100 Hz. */
    OrvaLosslessAudioFormatWriter (juce::OutputStream* output, double sampleRate, int numChannels);
    ~OrvaLosslessAudioFormatWriter() override;

    /** Set these before the first write. */
    EncoderOptions options;

    /** False for a sample rate that is written as 44100 Hz. */
    bool canHoldSampleRate() const noexcept     { return header.canHoldSampleRate(); }

    /** Keeps the encoded data in a file beside the given one instead of in memory. Call it before the first write. */
    bool useTemporaryFile (const juce::File& neighbour);

    /** Takes any number of float samples for each of the writer's channels. A null pointer stands for silence. */
    bool write (const int** samplesToWrite, int numSamples) override;

    /** What the samples so far take in the file. */
    juce::int64 getNumBytesEncoded() const      { return temporaryStream != nullptr ? temporaryStream->getPosition() : 0; }

    /** Completes the file. False when something of it couldn't be written. */
    bool flush() override;

private:
    bool writeCompressed (const float* const* source, int numSamples);
    bool writeUncompressed (const float* const* source, int numSamples);
    bool encodeBlock (const float* const* source, int offset, int numSamples);

    bool complete();
    bool writeHeader();
    bool copyTemporaryData();
    bool flushOutput();

    FileHeader header;
    BlockEncoder encoder;
    juce::Random random;

    juce::AudioBuffer<float> remainder;     // samples that don't fill a block yet
    int numInRemainder = 0;

    std::unique_ptr<juce::TemporaryFile> temporaryFile;
    std::unique_ptr<juce::OutputStream> temporaryStream;
    bool hasSamples = false, hasFailed = false;
};

} // namespace olac
