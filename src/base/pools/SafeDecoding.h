#pragma once

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Decoders allocate whatever size a file declares. These refuse files that can't hold what they promise. */
namespace SafeDecoding
{
    /** A reader for what one of the formats takes for its own, or null. */
    std::unique_ptr<juce::AudioFormatReader> openAudio (juce::AudioFormatManager&, std::unique_ptr<juce::InputStream>);
    std::unique_ptr<juce::AudioFormatReader> openAudio (juce::AudioFormat&, std::unique_ptr<juce::InputStream>);

    /** How many samples the file can have: a damaged header may declare gigabytes. */
    juce::int64 getNumSamples (const juce::AudioFormatReader& reader, juce::int64 numBytesInFile);

    /** An hour of stereo, of all channels together: some formats pack silence of any length into a few bytes. Files that have a byte for each sample
        may be longer. */
    constexpr juce::int64 mostPackedSamples = juce::int64 (2) * 60 * 60 * 48000;

    /** Reads the whole file into the buffer. False, and the buffer is unchanged, when it is longer than that, or the declared length implausible
        for a file of that many bytes.
    */
    bool readAudio (juce::AudioFormatReader& reader, juce::int64 numBytesInFile, juce::AudioBuffer<float>& buffer);

    /** A score of an orchestra, with controllers for each moment of an hour, has less. In memory it takes fifty times as much. */
    constexpr int mostBytesOfMidi = 1 << 24;

    /** False for more than that, or where the file is damaged: then it has the tracks before. Notes know nothing of their ends: OrvaMidiSequence pairs them. */
    bool readMidi (juce::InputStream& input, juce::MidiFile&, juce::int64 mostBytes = mostBytesOfMidi);

    /** PNG, JPEG or GIF; a null image when it can't be decoded or is larger than any picture of an interface. */
    juce::Image readImage (juce::InputStream& input);

    /** An SVG without what it names outside of itself; null when it can't be drawn. */
    std::unique_ptr<juce::Drawable> readDrawing (const juce::String& svg);
}

} // namespace orva
