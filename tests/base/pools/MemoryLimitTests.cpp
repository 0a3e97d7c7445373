#include "base/checked/CheckedInput.h"
#include "base/pools/SafeDecoding.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{
/** A recording that claims to have that many samples in each of two channels. */
struct Recording : juce::AudioFormatReader
{
    explicit Recording (juce::int64 length) : AudioFormatReader (nullptr, "FLAC")
    {
        sampleRate = 48000.0;
        numChannels = 2;
        bitsPerSample = 16;
        lengthInSamples = length;
    }

    bool readSamples (int* const*, int, int, juce::int64, int) override     { return true; }
};
}

TEST_CASE ("a small file takes no more memory than its door says")
{
    constexpr juce::int64 minute = 60 * 48000, smallFile = 1 << 20;
    juce::AudioBuffer<float> audio;
    Recording song (5 * minute), day (24 * 60 * minute);
    CHECK (SafeDecoding::readAudio (song, smallFile, audio));
    CHECK_FALSE (SafeDecoding::readAudio (day, smallFile, audio));

    const auto readMidi = [] (size_t numZeros)
    {
        juce::MemoryOutputStream file;
        file.write ("MThd\0\0\0\6\0\1\0\1\0\x60MTrk", 18);
        file.writeIntBigEndian (static_cast<int> (numZeros));
        file.writeRepeatedByte (0, numZeros);
        juce::MemoryInputStream input (file.getData(), file.getDataSize(), false);
        juce::MidiFile midi;
        return SafeDecoding::readMidi (input, midi);
    };

    CHECK (readMidi (1000));
    CHECK_FALSE (readMidi (SafeDecoding::mostBytesOfMidi));

    const auto readTree = [] (int numChildren)
    {
        juce::MemoryOutputStream tree;
        tree.write ("a\0\0", 3);
        tree.writeCompressedInt (numChildren);

        for (int i = 0; i < numChildren; ++i)
            tree.write ("b\0\0\0", 4);

        return checked::readValueTree (tree.getData(), tree.getDataSize()).getNumChildren();
    };

    CHECK (readTree (1000) == 1000);
    CHECK (readTree (5'000'000) == 0);
}
