#include <doctest/doctest.h>
#include "tests/modules/synths/SynthPlayer.h"

using namespace orva;
using test::SineTest;

TEST_CASE ("A note-off ends exactly the voices of its note-on")
{
    SineTest t;
    t.render ({ t.noteOn (60, 1), t.noteOn (64, 2), t.noteOn (67, 3, 2) });
    CHECK (t.getNotes() == "60 64 67");

    t.render ({ t.noteOff (60, 9), t.noteOff (67, 8, 2) });
    CHECK (t.getNotes() == "60 64 67");

    // Transposed since, or moved to another channel, but of the same id
    t.render ({ t.noteOff (72, 1), t.noteOff (67, 3, 1) });
    t.render();
    CHECK (t.getNotes() == "64");

    // Twice the same key, as drum pads play it
    t.synth->setKillsRetriggeredNotes (false);
    t.render ({ t.noteOn (64, 4) });
    t.render ({ t.noteOff (64, 2) });
    t.render();
    CHECK (t.getNotes() == "64");
}

TEST_CASE ("A repeated note fades the earlier one out, on its channel")
{
    SineTest t;
    t.render ({ t.noteOn (60, 1), t.noteOn (60, 2, 2) });
    t.render ({ t.noteOn (60, 3) });
    CHECK (t.getNotes() == "60 60 (60)");

    t.renderSeconds (0.05);
    CHECK (t.getNotes() == "60 60");
}

TEST_CASE ("A full synthesiser frees a voice for each note, and fades out the next in advance")
{
    SineTest t;
    t.instance.getGlobalSettingManager().voiceAmountMultiplier = 1;
    t.synth->setAttribute (ModulatorSynth::VoiceLimit, 4.0f, juce::dontSendNotification);

    for (int note = 60; note < 64; ++note)
        t.render ({ t.noteOn (note, note) });

    // The oldest ended to leave one place free.
    CHECK (t.getNotes() == "(60) 61 62 63");

    t.render ({ t.noteOn (64, 64) });
    CHECK (t.getNotes() == "(61) 62 63 64");

    SUBCASE ("Released notes go first")
    {
        t.setEnvelope ("Release", 1000.0f);
        t.renderSeconds (0.05);
        t.render ({ t.noteOff (63, 63), t.noteOn (65, 65) });
        CHECK (t.getNotes() == "62 (63) 64 65");
    }

    SUBCASE ("A chord larger than the limit is cut short")
    {
        t.render ({ t.noteOn (70, 70), t.noteOn (71, 71), t.noteOn (72, 72), t.noteOn (73, 73), t.noteOn (74, 74) });
        CHECK (t.synth->countActiveVoices() <= 4);
        CHECK (t.getNotes().endsWith ("74"));
    }
}

TEST_CASE ("A chord that takes the voices of another one doesn't click")
{
    SineTest t;
    t.instance.getGlobalSettingManager().voiceAmountMultiplier = 1;
    t.synth->setAttribute (ModulatorSynth::VoiceLimit, 4.0f, juce::dontSendNotification);

    // Low notes, about a quarter of their period after the start
    t.render ({ t.noteOn (30, 1), t.noteOn (31, 2), t.noteOn (32, 3) });
    t.renderSeconds (0.004);
    const auto level = t.render();
    REQUIRE (level > 0.1f);
    auto last = t.output.getSample (0, SineTest::blockSize - 1);

    t.render ({ t.noteOn (33, 4), t.noteOn (34, 5), t.noteOn (35, 6), t.noteOn (36, 7) });
    float largestStep = 0.0f;

    for (int i = 0; i < SineTest::blockSize; ++i)
        largestStep = juce::jmax (largestStep, std::abs (t.output.getSample (0, i) - std::exchange (last, t.output.getSample (0, i))));

    CHECK (largestStep < 0.05f * level);
}

TEST_CASE ("Pedals hold released notes")
{
    const auto pedal = [] (int number, int value) { return OrvaEvent (OrvaEvent::Type::Controller, number, value); };

    for (const auto number : { 64, 66 })
    {
        SineTest t;
        t.render ({ t.noteOn (60, 1), pedal (number, 64), t.noteOff (60, 1) });
        t.render();
        CHECK (t.getNotes() == "60");

        t.render ({ pedal (number, 63) });
        t.render();
        CHECK (t.getNotes() == "");
    }

    // Only the sustain pedal holds notes that come later.
    SineTest t;
    t.render ({ pedal (64, 127), t.noteOn (60, 1), t.noteOff (60, 1) });
    CHECK (t.getNotes() == "60");

    // All notes off ends what it holds, but the pedal stays where it is.
    t.render ({ OrvaEvent (OrvaEvent::Type::AllNotesOff, 0, 0) });
    t.render ({ t.noteOn (61, 2), t.noteOff (61, 2) });
    t.render();
    CHECK (t.getNotes() == "61");
}

TEST_CASE ("A host's panic button ends the notes of a channel")
{
    const auto controller = [] (int number, int value, int channel) { return OrvaEvent (OrvaEvent::Type::Controller, number, value, channel); };

    SineTest t;
    t.render ({ t.noteOn (60, 1, 1), t.noteOn (64, 2, 2), controller (64, 127, 2) });
    t.render ({ controller (123, 0, 1), controller (123, 0, 2) });
    t.render();
    CHECK (t.getNotes() == "64");       // under its pedal

    t.render ({ controller (120, 0, 2) });
    t.renderSeconds (0.1);
    CHECK (t.getNotes() == "");
}

TEST_CASE ("All notes off ends the notes of every channel")
{
    SineTest t;
    t.render ({ t.noteOn (60, 1, 1), t.noteOn (64, 2, 5) });
    t.render ({ OrvaEvent (OrvaEvent::Type::AllNotesOff, 0, 0) });
    t.render();
    CHECK (t.getNotes() == "");
}

TEST_CASE ("Volume fades move the voices of one event")
{
    SineTest t;
    t.render ({ t.noteOn (69, 1) });
    t.renderSeconds (0.1);
    const auto full = t.render();

    t.render ({ OrvaEvent::createVolumeFade (2, 0, -100) });
    CHECK (t.render() == doctest::Approx (full).epsilon (0.05));

    t.render ({ OrvaEvent::createVolumeFade (1, 500, -6) });
    t.renderSeconds (0.25);
    CHECK (t.render() < full * 0.8f);
    CHECK (t.render() > full * 0.7f);
    t.renderSeconds (0.3);
    CHECK (t.render() == doctest::Approx (full * 0.501f).epsilon (0.05));

    // Silence ends the voice.
    t.render ({ OrvaEvent::createVolumeFade (1, 0, -100) });
    t.renderSeconds (0.05);
    CHECK (t.getNotes() == "");
}

TEST_CASE ("Pitch fades glide in small steps")
{
    SineTest t;
    t.render ({ t.noteOn (45, 1) });
    t.render ({ OrvaEvent::createPitchFade (1, 100, 12, 0) });

    // 110 Hz, and 220 Hz afterwards
    const auto countPeriods = [&]
    {
        int numCrossings = 0;
        float last = 0.0f;

        for (int block = 0; block < 750; ++block)
        {
            t.render();

            for (int i = 0; i < SineTest::blockSize; ++i)
            {
                const auto sample = t.output.getSample (0, i);
                numCrossings += last <= 0.0f && sample > 0.0f;
                last = sample;
            }
        }

        return numCrossings;
    };

    t.renderSeconds (0.1);
    CHECK (countPeriods() == doctest::Approx (220).epsilon (0.01));
}

TEST_CASE ("Without a gain envelope no voice starts, and one that sounds fades out")
{
    SineTest t;
    t.render ({ t.noteOn (60, 1) });

    t.synth->getGainChain()->getChildProcessor (0)->setBypassed (true, juce::dontSendNotification);
    t.render ({ t.noteOn (64, 2) });
    CHECK (t.getNotes() == "(60)");
}

TEST_CASE ("Where no gain envelope is needed, a note sounds until it is released")
{
    struct FreeSynth : public SineSynth
    {
        using SineSynth::SineSynth;
        juce::Identifier getType() const override    { return "GlobalModulatorContainer"; }
    };

    test::InstanceWithModules instance;
    FreeSynth synth (&instance, "Free", 4);
    synth.getGainChain()->getChildProcessor (0)->setBypassed (true, juce::dontSendNotification);
    synth.prepareToPlay (48000.0, SineTest::blockSize);

    const auto countVoicesAfter = [&] (const OrvaEvent& event)
    {
        juce::AudioBuffer<float> output (2, SineTest::blockSize);
        OrvaEventBuffer events;
        events.addEvent (event);

        synth.renderBlock (output, events);
        synth.renderBlock (output, OrvaEventBuffer());
        return synth.countActiveVoices();
    };

    CHECK (countVoicesAfter (SineTest::noteOn (60, 1)) == 1);
    CHECK (countVoicesAfter (SineTest::noteOff (60, 1)) == 0);
}

TEST_CASE ("Fast notes steal the same voices in blocks of any length")
{
    constexpr auto rate = 48000.0;
    constexpr int length = 96000;
    juce::MidiBuffer song;
    juce::Random random (1);

    for (int i = 0; i < 400; ++i)
    {
        const auto key = 30 + random.nextInt (60), start = 8 * random.nextInt (length / 8);
        song.addEvent (juce::MidiMessage::noteOn (1, key, static_cast<juce::uint8> (20 + random.nextInt (100))), start);
        song.addEvent (juce::MidiMessage::noteOff (1, key), start + 8 * (1 + random.nextInt (1000)));
    }

    const auto play = [&] (int blockSize)
    {
        test::SynthPlayer<SineSynth> player (rate, 512);
        player.set ({ { ModulatorSynth::VoiceLimit, 16.0f } });
        juce::AudioBuffer<float> result (2, length);

        for (int start = 0; start < length; start += blockSize)
        {
            const auto size = juce::jmin (blockSize, length - start);
            juce::AudioBuffer<float> block (result.getArrayOfWritePointers(), 2, start, size);
            juce::MidiBuffer midi;
            midi.addEvents (song, start, size, -start);
            player.instance.renderBlock (block, midi);
        }

        return result;
    };

    const auto expected = play (512);

    for (const auto blockSize : { 1, 7, 64, 500 })
    {
        CAPTURE (blockSize);
        auto difference = play (blockSize);
        difference.addFrom (0, 0, expected, 0, 0, length, -1.0f);
        CHECK (juce::Decibels::gainToDecibels (difference.getMagnitude (0, 0, length)) < -80.0f);
    }
}
