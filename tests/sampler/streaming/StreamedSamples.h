/*
 * Writes a test signal to a temporary folder as a monolith and as a WAV file, makes streaming
 * sounds from either, and computes the values that a note should have. getValue() reads the audio
 * kept in memory and not the files, so an error in streaming can't slip into the expected values.
 * The folder is deleted with the struct and sounds from the WAV file use its pool, so the sounds
 * must be released first.
 */
#pragma once

#include "sampler/streaming/StreamingSamplerSound.h"
#include "tests/codec/TestFiles.h"
#include "tests/support/Audio.h"

namespace orva::test
{

// An end of 0 means no loop. The end is exclusive: the sample at end - 1 is followed by the one at
// start.
struct Loop
{
    int start = 0, end = 0, crossfade = 0;
};

/** Two samples one after the other in a monolith, and the second one as a WAV file too. */
struct Samples
{
    static constexpr int length = 60000, offset = 8192;

    explicit Samples (int numChannels)
        : audio (olac::test::makeSignal (numChannels, length)),
          folder (juce::File::createTempFile ("samples"))
    {
        folder.createDirectory();
        juce::AudioBuffer<float> all (numChannels, offset + length);
        all.clear();

        for (int channel = 0; channel < numChannels; ++channel)
        {
            all.copyFrom (channel, offset, audio, channel, 0, length);
            all.setSample (channel, offset - 1, 1.0f);      // would be heard if a read began too early
        }

        const auto monolith = olac::test::encode (all);
        channelFile().replaceWithData (monolith.getData(), monolith.getSize());

        writeWav (waveFile(), audio, 44100.0, 24);
    }

    ~Samples()      { folder.deleteRecursively(); }

    juce::File channelFile() const      { return folder.getChildFile ("Test_Map.ch1"); }
    juce::File waveFile() const         { return folder.getChildFile ("second.wav"); }

    static juce::ValueTree makeMap()
    {
        return { "samplemap", {}, { { "sample", { { "FileName", "first.wav" }, { "MonolithOffset", 0 }, { "MonolithLength", offset }, { "SampleRate", 44100.0 } } },
                                    { "sample", { { "FileName", "second.wav" }, { "MonolithOffset", offset }, { "MonolithLength", length }, { "SampleRate", 44100.0 } } } } };
    }

    StreamingSamplerSound::Ptr makeSound (bool fromMonolith)
    {
        if (! fromMonolith)
            return new StreamingSamplerSound (waveFile().getFullPathName(), pool);

        // Index 1 is the map's second entry, the signal at 8192. Entry 0 is silent up to its last
        // value.
        return new StreamingSamplerSound (new OlacMonolithInfo (makeMap(), { channelFile() }), 0, 1);
    }

    /** The sample as it is heard at a whole position, computed without any of the streaming. */
    double getValue (int channel, juce::int64 position, const Loop& loop, bool fixedPoint) const
    {
        const auto at = [&] (juce::int64 i) { return i < length ? (double) audio.getSample (channel, (int) i) : 0.0; };

        if (loop.end == 0)
            return at (position);

        // In a loop from 20000 to 50000, position 81000 becomes 20000 + 61000 % 30000 = 21000.
        if (position >= loop.end)
            position = loop.start + (position - loop.start) % (loop.end - loop.start);

        // A crossfade of 5000 in a loop of 1000 samples is cut to 1000. The loop must not start
        // before the result, since at() checks only the upper end.
        const auto crossfade = juce::jmin (loop.crossfade, loop.end - loop.start);
        const auto faded = position - (loop.end - crossfade);

        if (faded < 0)
            return at (position);

        // In a loop from 20000 to 50000 with a crossfade of 3000, position 48500 is 1500 into the
        // fade and is mixed about equally with 18500. The fixed-point divisor is 2999, so the gain
        // is exactly 1 at 49999, the last position.
        const auto gain = (double) faded / (fixedPoint ? crossfade - 1 : crossfade);
        return gain * at (loop.start - crossfade + faded) + (1.0 - gain) * at (position);
    }

    StreamingSamplerSoundPool pool;
    const juce::AudioBuffer<float> audio;
    const juce::File folder;
};

} // namespace orva::test
