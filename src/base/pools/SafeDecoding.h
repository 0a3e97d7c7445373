#pragma once

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** Decoders allocate whatever size a file declares. These refuse files that can't hold what they promise. */
namespace SafeDecoding
{
    /** How many samples the file can have: a damaged header may declare gigabytes. */
    juce::int64 getNumSamples (const juce::AudioFormatReader& reader, juce::int64 numBytesInFile);

    /** Reads the whole file into the buffer. False, and the buffer is unchanged, when the declared length is implausible
        for a file of that many bytes.
    */
    bool readAudio (juce::AudioFormatReader& reader, juce::int64 numBytesInFile, juce::AudioBuffer<float>& buffer);

    /** PNG, JPEG or GIF; a null image when it can't be decoded or is larger than any picture of an interface. */
    juce::Image readImage (juce::InputStream& input);
}

} // namespace orva
