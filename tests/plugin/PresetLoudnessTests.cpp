/*
 * Plays the same music with each preset that is found and compares the results. Every preset gets
 * a Piano of its own, which plays a phrase softly and then hard for the loudness, and loud chords
 * for the peak. Peaks are checked preset by preset, while the loudness values are collected first,
 * because their spread is known only after the last one.
 */
#include <doctest/doctest.h>
#include <iostream>
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/UserPresetHandler.h"
#include "tests/plugin/Piano.h"
#include "tools/host/Loudness.h"

using namespace orva;
using test::append;

namespace
{

struct Chord
{
    double seconds;
    std::vector<int> keys;
};

/** The sound of chords that follow each other, until the last one has faded. */
juce::AudioBuffer<float> play (test::Piano& piano, const std::vector<Chord>& chords, int velocity)
{
    juce::AudioBuffer<float> result (2, 0);

    for (const auto& chord : chords)
    {
        for (const auto key : chord.keys)
            piano.press (key, velocity);

        append (result, piano.play (chord.seconds));

        // These wait in the MIDI buffer and reach the next chord's first block ahead of its notes.
        // Key 52, which the first two hard chords share, is thus released before it is struck
        // again.
        for (const auto key : chord.keys)
            piano.release (key);
    }

    // The last chord's releases take effect at the start of this second, which holds the fade.
    append (result, piano.play (1.0));
    return result;
}

const std::vector<Chord> phrase { { 0.8, { 40, 59, 64, 67 } }, { 0.3, { 71 } }, { 0.3, { 74 } }, { 0.8, { 45, 55, 61, 64, 76 } }, { 0.4, { 73 } },
                                  { 1.2, { 38, 54, 57, 61, 66 } } };
const std::vector<Chord> hardChords { { 0.7, { 28, 40, 47, 52 } }, { 0.7, { 48, 52, 55, 59 } }, { 0.7, { 60, 64, 67, 72 } }, { 0.7, { 36, 60, 64, 67 } },
                                          { 0.7, { 72, 76, 79, 84 } }, { 0.9, { 48, 55, 60, 64, 67, 72, 76, 79, 84, 88 } } };

} // namespace

TEST_CASE ("a phrase is about as loud in every factory preset, and neither output clips")
{
    // Serves only to find the preset files, and plays nothing.
    test::Piano first;
    std::vector<double> soft, hard;

    for (const auto& file : PresetBrowserFileHelpers::findPresets (first.plugin.get(), first.plugin->getUserPresetHandler().getPaths().getUserPresetFolder(), true))
    {
        const auto name = file.getFileNameWithoutExtension().toStdString();
        CAPTURE (name);

        test::Piano piano;
        REQUIRE (piano.plugin->getUserPresetHandler().loadUserPresetFile (file));

        const auto softLoudness = host::measureLoudness (play (piano, phrase, 40), piano.sampleRate);
        const auto hardLoudness = host::measureLoudness (play (piano, phrase, 110), piano.sampleRate);
        const auto chords = play (piano, hardChords, 127);
        const auto peak = juce::Decibels::gainToDecibels (chords.getMagnitude (0, chords.getNumSamples()));

        if (std::getenv ("ORVA_PRINT") != nullptr)
            std::cout << juce::String (softLoudness, 1) << "  " << juce::String (hardLoudness, 1) << "  " << juce::String (peak, 1) << "  " << name << std::endl;

        CHECK (peak < -1.0f);
        // This peak covers all three performances above. The limit of -1 dB is a factor of about
        // 0.89, and the check after it makes sure that the second output isn't silent.
        CHECK (juce::Decibels::gainToDecibels (piano.peakOfSecondOutput) < -1.0f);
        CHECK (piano.peakOfSecondOutput > 0.1f);
        soft.push_back (softLoudness);
        hard.push_back (hardLoudness);
    }

    for (const auto* values : { &soft, &hard })
    {
        // Also keeps the iterators below from pointing at the end of an empty list.
        REQUIRE (values->size() >= 20);
        const auto [quietest, loudest] = std::minmax_element (values->begin(), values->end());
        // With -24 for the quietest preset and -20 for the loudest, the spread is 4 and passes.
        CHECK (*loudest - *quietest < 5.0);
    }
}
