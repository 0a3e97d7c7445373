#pragma once

#include "codec/BlockDecoder.h"
#include <juce_audio_formats/juce_audio_formats.h>

namespace olac
{

/** Reads an OLAC file through a stream. A damaged header gives a reader without channels and with length 0.
    One thread at a time. */
class OrvaLosslessAudioFormatReader : public juce::AudioFormatReader
{
public:
    /** Takes the stream over. */
    explicit OrvaLosslessAudioFormatReader (juce::InputStream* stream);

    bool readSamples (int* const* destChannels, int numDestChannels, int startOffsetInDestBuffer,
                      juce::int64 startSampleInFile, int numSamples) override;

    const FileHeader& getHeader() const noexcept        { return header; }
    const BlockDecoder& getDecoder() const noexcept     { return decoder; }

private:
    FileHeader header;
    StreamByteSource source;
    BlockDecoder decoder;
};

} // namespace olac
