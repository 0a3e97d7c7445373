/*
 * Checks how a sine synthesiser is tuned, falls silent above half the sample rate, saturates, and
 * saves and restores its state. Each test sets attributes without notification, then reads a value
 * back or judges the level of a rendered block. Settings last from one loop pass to the next.
 */
#include <doctest/doctest.h>
#include "tests/modules/synths/TestSynths.h"

using namespace orva;

TEST_CASE ("The sine synthesiser is tuned musically or by harmonics")
{
    struct Case
    {
        bool useRatio;
        float first, second;    // octave and semitones, or coarse and fine
        double expected;
    };

    test::SineTest t;

    // An octave of -1.7 gives 0.5, so the fraction is cut off; rounding to -2 would give 0.25.
    // Coarse ratios below 1 halve: 0 gives 1/2 and -2 gives 1/8.
    for (const auto& c : { Case { false, 1.0f, 0.0f, 2.0 },
                           Case { false, 0.0f, 12.0f, 2.0 },
                           Case { false, -1.7f, 0.0f, 0.5 },
                           Case { true, 1.0f, 0.0f, 1.0 },
                           Case { true, 3.0f, 0.5f, 3.5 },
                           Case { true, 0.0f, 0.0f, 0.5 },
                           Case { true, -2.0f, 0.0f, 0.125 } })
    {
        t.synth->setAttribute (SineSynth::UseFreqRatio, c.useRatio ? 1.0f : 0.0f, juce::dontSendNotification);
        t.synth->setAttribute (c.useRatio ? SineSynth::CoarseFreqRatio : SineSynth::OctaveTranspose, c.first, juce::dontSendNotification);
        t.synth->setAttribute (c.useRatio ? SineSynth::FineFreqRatio : SineSynth::SemiTones, c.second, juce::dontSendNotification);
        CHECK (t.synth->getPitchRatio() == doctest::Approx (c.expected));
    }
}

TEST_CASE ("A sine above half the sample rate is silent, and no other tone is heard in its place")
{
    test::SineTest t;

    for (const auto& [octaves, isHeard] : { std::pair { 2.0f, true }, { 3.0f, false } })     // 16.7 and 33.5 kHz
    {
        t.synth->setAttribute (SineSynth::OctaveTranspose, octaves, juce::dontSendNotification);
        t.render ({ t.noteOn (108, 1) });
        CHECK ((t.render() > 0.1f) == isHeard);
        t.render ({ t.noteOff (108, 1) });
        // Lets the released note die away, or its tail could be heard in the next pass, which
        // expects silence.
        t.renderSeconds (0.1);
    }
}

TEST_CASE ("Saturation keeps the sine within its peaks, at any amount")
{
    test::SineTest t;

    for (const auto amount : { 0.0f, 0.5f, 1.0f, 5.0f, -1.0f, -9.0f })
    {
        t.synth->setAttribute (SineSynth::SaturationAmount, amount, juce::dontSendNotification);
        t.render ({ t.noteOn (69, 1) });
        t.renderSeconds (0.05);

        const auto peak = t.render();
        // This limit also catches a NaN, as such a comparison with one is false.
        CHECK (peak > 0.2f);
        CHECK (peak < 0.26f);
        t.render ({ t.noteOff (69, 1) });
    }
}

TEST_CASE ("A synthesiser survives saving and loading")
{
    test::SineTest t;

    // The values all differ, so two swapped attributes would show.
    for (int i = 0; i < SineSynth::numSineAttributes; ++i)
        t.synth->setAttribute (i, 2.0f + static_cast<float> (i), juce::dontSendNotification);

    t.synth->setIconColour (juce::Colours::red);
    const auto saved = t.synth->exportAsValueTree();

    CHECK (saved["IconColour"].toString() == "ffff0000");
    CHECK (saved["VoiceLimit"].isDouble());

    SineSynth other (&t.instance, "Sine", 8);
    other.restoreFromValueTree (saved);
    CHECK (other.exportAsValueTree().isEquivalentTo (saved));

    // A tree without properties must not keep the earlier state: the loop asked for a coarse ratio
    // of at least 2, and here it is 0.
    other.restoreFromValueTree (juce::ValueTree ("Processor"));
    CHECK (other.getAttribute (ModulatorSynth::VoiceLimit) == 2.0f);
    CHECK (other.getAttribute (SineSynth::CoarseFreqRatio) == 0.0f);
}

TEST_CASE ("A state string copies a module, and any other text changes nothing")
{
    test::SineTest t;
    t.synth->setAttribute (SineSynth::OctaveTranspose, 2.0f, juce::dontSendNotification);
    const auto state = Processor::exportStateAsBase64 (t.synth, false, false);

    juce::MemoryOutputStream otherTree;
    {
        // The compressor's destructor writes out the last data, so this block must end before the
        // bytes are read.
        juce::GZIPCompressorOutputStream compressor (otherTree);
        juce::ValueTree ("MPEData").writeToStream (compressor);
    }

    SineSynth copy (&t.instance, "Copy", 4);

    // The good state comes first and sets the octave to 2, which the later texts must leave alone.
    // The last one unpacks into a valid tree, but of another type.
    for (const auto& text : { state, juce::String(), juce::String ("nonsense"), state.substring (0, state.length() / 2), otherTree.getMemoryBlock().toBase64Encoding() })
    {
        CAPTURE (text);
        Processor::restoreStateFromBase64 (&copy, text, false);
        CHECK (copy.getId() == "Copy");
        CHECK (copy.getAttribute (SineSynth::OctaveTranspose) == 2.0f);
        CHECK (copy.getGainChain()->getNumChildProcessors() == 1);
    }
}
