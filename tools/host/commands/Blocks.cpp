/*
 * Checks that a plug-in sounds the same whatever the size of its blocks. makeSong() builds a dense
 * song, play() sends it through a fresh instance with sizes that its caller chooses, and
 * measureDifference() compares the recordings. The one in blocks of 512 is the reference for all
 * others. Differences are collected first, so that every size is reported before the command
 * fails.
 */
#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

namespace
{
constexpr double sampleRate = 48000.0;
constexpr int songLength = 60000, largestBlock = 8191;

/** Chords with both pedals and all wheels. Events act at every 8th sample, so they stand there. */
juce::MidiBuffer makeSong()
{
    juce::MidiBuffer song;
    // The fixed seed makes the same song in each run.
    juce::Random random (1);

    for (int start = 0; start < 40000; start += 8000)
    {
        for (const auto note : { 40, 59, 64, 67, 71 })
        {
            // Each chord is a semitone above the last. A note lasts 800 to 12792 samples, so the
            // latest possible end is 32000 + 1592 + 12792 = 46384, which leaves the rest of the
            // 60000 samples for the release.
            const auto key = note + start / 8000, on = start + 8 * random.nextInt (200);
            song.addEvent (juce::MidiMessage::noteOn (1, key, static_cast<juce::uint8> (40 + random.nextInt (80))), on);
            song.addEvent (juce::MidiMessage::noteOff (1, key), on + 8 * (100 + random.nextInt (1500)));
        }

        for (const auto controller : { 1, 11, 64, 66 })
            for (int i = 0; i < 5; ++i)
                song.addEvent (juce::MidiMessage::controllerEvent (1, controller, random.nextInt (128)), start + 8 * random.nextInt (1000));

        song.addEvent (juce::MidiMessage::pitchWheel (1, random.nextInt (16384)), start + 8 * random.nextInt (1000));
    }

    return song;
}

juce::AudioBuffer<float> play (Plugin& plugin, const juce::MidiBuffer& song, const std::vector<Automation>& automation, const std::function<int()>& getBlockSize)
{
    const auto instance = plugin.create (sampleRate, largestBlock);
    instance->setNonRealtime (true);
    instance->prepareToPlay (sampleRate, largestBlock);

    const AutomatedParameters automated (*instance, automation);
    juce::AudioBuffer<float> recording (instance->getTotalNumOutputChannels(), songLength);

    for (int start = 0; start < songLength;)
    {
        // A controller can end the block early. Unlike in a rendering, the rest is not made up
        // for: the next block asks for a size of its own. Sizes must be at least 1, or the loop
        // would stand still.
        const auto end = findEndOfBlock (song, start, juce::jmin (songLength, start + getBlockSize()));
        // Refers to the recording's own memory, so the plug-in writes its output straight into
        // place.
        juce::AudioBuffer<float> block (recording.getArrayOfWritePointers(), recording.getNumChannels(), start, end - start);
        juce::MidiBuffer midi;
        // The shift by -start makes the times relative to the block.
        midi.addEvents (song, start, end - start, -start);
        automated.moveTo (start / sampleRate);
        instance->processBlock (block, midi);
        start = end;
    }

    instance->releaseResources();
    return recording;
}

// The largest difference of any two samples, in decibels, where -200 stands for none. Both
// recordings must have the same size.
float measureDifference (const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b)
{
    float largest = 0.0f;

    for (int c = 0; c < a.getNumChannels(); ++c)
        for (int i = 0; i < a.getNumSamples(); ++i)
            largest = juce::jmax (largest, std::abs (a.getSample (c, i) - b.getSample (c, i)));

    return juce::Decibels::gainToDecibels (largest, -200.0f);
}
}

void checkBlocks (Plugin& plugin, const Arguments& arguments)
{
    const auto limit = getNumber (arguments, "--tolerance", -80.0);
    const auto song = makeSong();
    const auto automation = getRenderSettings (arguments).automation;
    const auto expected = play (plugin, song, automation, [] { return 512; });
    juce::Random random (static_cast<juce::int64> (getNumber (arguments, "--seed", 1)));
    juce::StringArray tooDifferent;

    // Silent recordings would all be equal and pass.
    if (expected.getMagnitude (0, songLength) < 0.01f)
        juce::ConsoleApplication::fail ("The song is silent");

    // A plug-in that doesn't even repeat itself in equal blocks would make the comparisons below
    // say little about block sizes.
    if (measureDifference (expected, play (plugin, song, automation, [] { return 512; })) > -200.0f)
        tooDifferent.add ("512, played again");

    // 0 stands for a new size from 1 to 1000 at each block.
    for (const auto size : { 1, 7, 64, largestBlock, 0 })
    {
        const auto name = size > 0 ? juce::String (size) : juce::String ("random size");
        const auto difference = measureDifference (expected, play (plugin, song, automation, [&] { return size > 0 ? size : 1 + random.nextInt (1000); }));
        std::cout << "Blocks of " << name << " differ from those of 512 by " << juce::String (difference, 1) << " dB\n";

        if (difference > limit)
            tooDifferent.add (name);
    }

    if (! tooDifferent.isEmpty())
        juce::ConsoleApplication::fail ("The song sounds different in blocks of " + tooDifferent.joinIntoString (", "));
}

} // namespace host
