#include "tools/host/Loudness.h"
#include "tools/host/Song.h"

#include "tests/support/TestHome.h"

#include <doctest/doctest.h>
#include <juce_core/juce_core.h>

using orva::test::testHome;

TEST_CASE ("loudness follows the standard's test signals")
{
    struct Case { double sampleRate, quietSeconds, loudSeconds, loudness; };

    const Case cases[] = {
        { 48000.0, 0.0, 5.0, -23.0 },
        { 44100.0, 0.0, 5.0, -23.0 },
        { 48000.0, 20.0, 20.0, -23.0 },      // quiet passages don't count
        { 48000.0, 1.0, 0.0, -70.0 },
    };

    for (auto [sampleRate, quietSeconds, loudSeconds, expected] : cases)
    {
        const auto numQuiet = static_cast<int> (quietSeconds * sampleRate), numLoud = static_cast<int> (loudSeconds * sampleRate);
        juce::AudioBuffer<float> audio (2, numQuiet + numLoud);
        audio.clear();

        for (int i = 0; i < numLoud; ++i)
            for (int channel = 0; channel < 2; ++channel)
                audio.setSample (channel, numQuiet + i, juce::Decibels::decibelsToGain (-23.0f)
                                                            * static_cast<float> (std::sin (juce::MathConstants<double>::twoPi * 997.0 * i / sampleRate)));

        CHECK (host::measureLoudness (audio, sampleRate) == doctest::Approx (expected).epsilon (0.005));
    }
}

TEST_CASE ("a song's events all arrive, whatever the blocks, and its tempo is followed")
{
    // 480 ticks a beat: two beats at 120, then 60 beats a minute
    juce::MidiMessageSequence track;
    track.addEvent (juce::MidiMessage::tempoMetaEvent (500000), 0.0);
    track.addEvent (juce::MidiMessage::tempoMetaEvent (1000000), 960.0);

    for (int i = 0; i < 100; ++i)
        track.addEvent (juce::MidiMessage::controllerEvent (1, 1, i), i * 37.0);

    juce::MidiFile midi;
    midi.setTicksPerQuarterNote (480);
    midi.addTrack (track);

    const auto file = testHome().getChildFile ("song.mid");
    {
        juce::FileOutputStream stream (file);
        REQUIRE (midi.writeTo (stream));
    }

    const host::Song song (file);
    juce::Random random (1);
    int expected = 0;

    for (int position = 0; position < 44100 * 10;)
    {
        const auto numSamples = 1 + random.nextInt (700);
        juce::MidiBuffer block;
        song.addEvents (block, position, numSamples, 44100.0);

        for (const auto event : block)
            CHECK (event.getMessage().getControllerValue() == expected++);

        position += numSamples;
    }

    CHECK (expected == 100);
    CHECK (*song.getPosition (0.5, 44100.0).getPpqPosition() == doctest::Approx (1.0));
    CHECK (*song.getPosition (3.0, 44100.0).getPpqPosition() == doctest::Approx (4.0));
    CHECK (*song.getPosition (3.0, 44100.0).getBpm() == doctest::Approx (60.0));
}
