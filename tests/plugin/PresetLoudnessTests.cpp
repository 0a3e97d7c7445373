#include <doctest/doctest.h>
#include <iostream>
#include "core/pools/FrontendHandler.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/UserPresetHandler.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tools/host/Loudness.h"

using namespace orva;

namespace
{

constexpr double sampleRate = 44100.0;

struct Chord
{
    double seconds;
    std::vector<int> keys;
};

/** What comes from the first output while the chords follow each other, and until they have faded. */
juce::AudioBuffer<float> play (FrontendProcessor& piano, const std::vector<Chord>& chords, int velocity)
{
    constexpr int blockSize = 441;
    juce::AudioBuffer<float> block (piano.getTotalNumOutputChannels(), blockSize);
    juce::MidiBuffer midi;
    std::vector<juce::AudioBuffer<float>> blocks;

    const auto process = [&] (double seconds)
    {
        for (int i = juce::roundToInt (seconds * sampleRate / blockSize); --i >= 0; midi.clear())
        {
            piano.processBlock (block, midi);
            blocks.emplace_back (2, blockSize);

            for (int c = 0; c < 2; ++c)
                blocks.back().copyFrom (c, 0, block, c, 0, blockSize);
        }
    };

    for (const auto& chord : chords)
    {
        for (auto key : chord.keys)
            midi.addEvent (juce::MidiMessage::noteOn (1, key, static_cast<juce::uint8> (velocity)), 0);

        process (chord.seconds);

        for (auto key : chord.keys)
            midi.addEvent (juce::MidiMessage::noteOff (1, key), 0);
    }

    process (1.0);
    juce::AudioBuffer<float> result (2, blockSize * static_cast<int> (blocks.size()));

    for (size_t i = 0; i < blocks.size(); ++i)
        for (int c = 0; c < 2; ++c)
            result.copyFrom (c, static_cast<int> (i) * blockSize, blocks[i], c, 0, blockSize);

    return result;
}

const std::vector<Chord> phrase { { 0.8, { 40, 59, 64, 67 } }, { 0.3, { 71 } }, { 0.3, { 74 } }, { 0.8, { 45, 55, 61, 64, 76 } }, { 0.4, { 73 } },
                                  { 1.2, { 38, 54, 57, 61, 66 } } };
const std::vector<Chord> hardChords { { 0.7, { 28, 40, 47, 52 } }, { 0.7, { 48, 52, 55, 59 } }, { 0.7, { 60, 64, 67, 72 } }, { 0.7, { 36, 60, 64, 67 } },
                                          { 0.7, { 72, 76, 79, 84 } }, { 0.9, { 48, 55, 60, 64, 67, 72, 76, 79, 84, 88 } } };

} // namespace

TEST_CASE ("a phrase is about as loud in every factory preset, and none clips")
{
    FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
    const auto first = createFrontendProcessor();
    std::vector<double> soft, hard;

    for (const auto& file : PresetBrowserFileHelpers::findPresets (first.get(), first->getUserPresetHandler().getUserPresetFolder(), true))
    {
        const auto name = file.getFileNameWithoutExtension().toStdString();
        CAPTURE (name);

        const auto piano = createFrontendProcessor();
        REQUIRE (piano->getUserPresetHandler().loadUserPresetFile (file));
        piano->setNonRealtime (true);
        piano->prepareToPlay (sampleRate, 441);

        const auto softLoudness = host::measureLoudness (play (*piano, phrase, 40), sampleRate);
        const auto hardLoudness = host::measureLoudness (play (*piano, phrase, 110), sampleRate);
        const auto chords = play (*piano, hardChords, 127);
        const auto peak = juce::Decibels::gainToDecibels (chords.getMagnitude (0, chords.getNumSamples()));

        if (std::getenv ("ORVA_PRINT") != nullptr)
            std::cout << juce::String (softLoudness, 1) << "  " << juce::String (hardLoudness, 1) << "  " << juce::String (peak, 1) << "  " << name << std::endl;

        CHECK (peak < -1.0f);
        soft.push_back (softLoudness);
        hard.push_back (hardLoudness);
    }

    for (const auto* values : { &soft, &hard })
    {
        REQUIRE (values->size() >= 20);
        const auto [quietest, loudest] = std::minmax_element (values->begin(), values->end());
        CHECK (*loudest - *quietest < 5.0);
    }
}
