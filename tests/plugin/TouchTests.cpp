/*
 * Plays a piano plug-in, turns what it renders into single numbers such as decibels or cents, and
 * checks each against a range. The measuring functions share one signature, a Piano in and a
 * double out, so that a table can hold them beside their limits; their settings are template
 * arguments for that reason. Each row gets a Piano of its own, because the functions leave knobs,
 * wheels and keys where they moved them. A second test turns knobs between single blocks and
 * counts what the audio thread does in them that it must not do.
 */
#include <doctest/doctest.h>

#include <iostream>
#include <juce_dsp/juce_dsp.h>
#include "core/data/AudioSampleProcessor.h"
#include "core/synth/ModulatorSynthChain.h"
#include "dsp/fft/AudioFFT.h"
#include "tests/plugin/Piano.h"
#include "tests/support/Messages.h"
#include "tests/support/RealtimeWatch.h"

// How the piano answers its player, in numbers

namespace orva::test
{

namespace
{
    using Audio = juce::AudioBuffer<float>;

    // Silence gives -200 dB instead of minus infinity, so differences of levels stay finite.
    double toDecibels (double gain)     { return juce::Decibels::gainToDecibels (gain, -200.0); }

    // Adds the power of both sides, so a sound that wanders between them at constant power keeps
    // its level: 0.1 on each gives 0.141, or -17 dB.
    double getLevel (const Audio& audio)
    {
        const auto left = audio.getRMSLevel (0, 0, audio.getNumSamples()), right = audio.getRMSLevel (1, 0, audio.getNumSamples());
        return toDecibels (std::sqrt (left * left + right * right));
    }

    /** The level of one stroke. What sounded before has gone. */
    double strike (Piano& piano, int key, int velocity)
    {
        piano.press (key, velocity);
        const auto level = getLevel (piano.play (0.3));
        // Cuts the tail before a tenth of a second is rendered and dropped, so the next stroke
        // does not contain this one.
        piano.send (juce::MidiMessage::allSoundOff (1));
        piano.release (key);
        piano.play (0.1);
        return level;
    }

    template <int key>
    double getVelocityRange (Piano& piano)
    {
        const auto soft = strike (piano, key, 20);
        return strike (piano, key, 120) - soft;
    }

    double getLargestStepBetweenKeys (Piano& piano)
    {
        double largest = 0.0, last = strike (piano, 28, 80);

        for (int key = 29; key <= 100; ++key)
        {
            const auto level = strike (piano, key, 80);
            largest = std::max (largest, std::abs (level - last));
            last = level;
        }

        return largest;
    }

    /** From the first to the last time that the signal rises through zero. */
    double getFrequency (const Audio& audio, double sampleRate)
    {
        const auto* samples = audio.getReadPointer (0);
        double first = 0.0, last = 0.0;
        int number = 0;

        for (int i = 1; i < audio.getNumSamples(); ++i)
        {
            if (samples[i - 1] < 0.0f && samples[i] >= 0.0f)
            {
                // Places the crossing on a straight line between the samples: -0.1 at sample 9 and
                // 0.3 at sample 10 give 10 - 0.3 / 0.4 = 9.25.
                last = i - samples[i] / (samples[i] - samples[i - 1]);
                first = number++ == 0 ? last : first;
            }
        }

        // Five crossings enclose four periods: from 100 to 500 at 44100 Hz they give 4 * 44100 /
        // 400 = 441 Hz. Fewer than two give no finite result.
        return (number - 1) * sampleRate / (last - first);
    }

    double bendByWheel (Piano& piano)
    {
        piano.press (69, 30);
        piano.play (0.3);
        const auto before = getFrequency (piano.play (0.5), piano.sampleRate);
        // 16383 is the top of the 14-bit wheel. The note is still held, so both frequencies come
        // from one stroke; a ratio of 1.1225 makes 200 cents.
        piano.send (juce::MidiMessage::pitchWheel (1, 16383));
        piano.play (0.3);
        return 1200.0 * std::log2 (getFrequency (piano.play (0.5), piano.sampleRate) / before);
    }

    template <int value>
    double lowerByPedal (Piano& piano)
    {
        const auto before = strike (piano, 60, 80);
        // Controller 11 is expression. A gain in proportion to it would give 20 * log10 (64 / 127)
        // = -6 dB half way, which the table's range of -14 to -10 dB rejects.
        piano.send (juce::MidiMessage::controllerEvent (1, 11, value));
        piano.play (0.2);
        return strike (piano, 60, 80) - before;
    }

    enum class Tremolo { balance, middle, loudness };

    /** How far the balance or the loudness swings in one turn, or where the middle of the balance is. */
    template <Tremolo what, int depth = 100, int wheel = 0>
    double getTremolo (Piano& piano)
    {
        piano.turn ("Tremolo depth", depth / 100.0f);
        piano.send (juce::MidiMessage::controllerEvent (1, 1, wheel));
        piano.press (52, 80);
        piano.play (0.5);
        auto range = juce::Range<double>::emptyRange (0.0);

        // Twelve windows of 20 ms cover 0.24 s, so the swing is seen in full only if a turn takes
        // no longer than that.
        for (int i = 0; i < 12; ++i)
        {
            const auto audio = piano.play (0.02);
            const auto getSide = [&] (int channel) { return toDecibels (audio.getRMSLevel (channel, 0, audio.getNumSamples())); };
            // The difference of the sides drops what both share, such as the fading of the note.
            // The loudness keeps it, so that decay counts towards its swing.
            const auto value = what == Tremolo::loudness ? getLevel (audio) : getSide (0) - getSide (1);
            // The first value replaces the range instead of joining it: values from 18 to 20
            // joined to the initial zero would give a swing of 20, not 2.
            range = i == 0 ? juce::Range<double>::emptyRange (value) : range.getUnionWith (value);
        }

        return what == Tremolo::middle ? (range.getStart() + range.getEnd()) / 2.0 : range.getLength();
    }

    /** The level half a second after a key came up, against the note that is still held: with the pedal where it is before that, and
        where it goes a moment after it. */
    template <int before, int after = before>
    double fade (Piano& piano)
    {
        // Runs the same sequence for the held and the released note and takes the level from 0.5
        // to 0.6 s after the moment of release. The difference then shows the damping without the
        // note's natural decay.
        const auto play = [&] (bool isHeld)
        {
            piano.send (juce::MidiMessage::controllerEvent (1, 64, before));
            piano.press (52, 80);
            piano.play (0.5);

            if (! isHeld)
                piano.release (52);

            piano.play (0.1);
            piano.send (juce::MidiMessage::controllerEvent (1, 64, after));
            piano.play (0.4);
            const auto level = getLevel (piano.play (0.1));
            piano.send (juce::MidiMessage::allSoundOff (1));
            piano.release (52);
            piano.send (juce::MidiMessage::controllerEvent (1, 64, 0));
            piano.play (0.5);
            return level;
        };

        const auto held = play (true);
        return play (false) - held;
    }

    double getDirectCurrent (Piano& piano)
    {
        piano.turn ("Drive", 1.0f);
        piano.press (40, 110);
        piano.play (0.5);
        const auto audio = piano.play (2.0);
        // A wave averages out towards zero over two seconds, so what remains is a constant offset;
        // a mean of 0.00005 is -86 dB. The start value 0.0 makes the sum a double, while 0.0f
        // would gather rounding errors.
        return toDecibels (std::abs (std::accumulate (audio.getReadPointer (0), audio.getReadPointer (0) + audio.getNumSamples(), 0.0)) / audio.getNumSamples());
    }

    /** The tick of a knob that jumps: the sound that it adds above 9 kHz, where a soft low note has nothing. */
    double getTickOfTone (Piano& piano)
    {
        piano.turn ("Tone", 0.0f);
        piano.press (40, 40);
        piano.play (1.0);
        auto audio = piano.play (0.1);
        piano.turn ("Tone", 1.0f);
        append (audio, piano.play (0.2));

        // Four second-order filters in a row fall by 48 dB per octave below 9 kHz. Each pass needs
        // a new filter, as a used one would bring its state from the end of the audio to the
        // start.
        for (int i = 0; i < 4; ++i)
        {
            juce::IIRFilter filter;
            filter.setCoefficients (juce::IIRCoefficients::makeHighPass (piano.sampleRate, 9000.0));
            filter.processSamples (audio.getWritePointer (0), audio.getNumSamples());
        }

        // A sixth of 0.3 s is 0.05 s, so the jump at 0.1 s is still inside. The peak is taken
        // because an average would hide a short tick.
        const auto start = audio.getNumSamples() / 6;       // when the filter has settled
        return toDecibels (audio.getMagnitude (0, start, audio.getNumSamples() - start));
    }

    /** The sound between the harmonics of a high key, below the bell of its attack, against the whole. */
    template <int key, int velocity>
    double getFalseTones (Piano& piano)
    {
        piano.press (key, velocity);
        piano.play (0.5);

        constexpr size_t size = 32768, half = size / 2;
        auto audio = piano.play (0.8);
        std::vector<float> real (half + 1), imaginary (half + 1);
        // The window's low side lobes keep the leakage of strong harmonics from counting as sound
        // between them.
        juce::dsp::WindowingFunction<float> (size, juce::dsp::WindowingFunction<float>::blackmanHarris).multiplyWithWindowingTable (audio.getWritePointer (0), size);
        audiofft::OouraFFT fft;
        fft.init (size);
        fft.fft (audio.getReadPointer (0), real.data(), imaginary.data());

        const auto getPower = [&] (size_t bin) { return std::pow (double (real[bin]), 2.0) + std::pow (double (imaginary[bin]), 2.0); };
        // The fundamental's place in bins, not in Hz: key 100 is 2637 Hz, which at 44100 Hz is bin
        // 1959.4.
        const auto fundamental = 440.0 * std::exp2 ((key - 69) / 12.0) * size / piano.sampleRate;
        double whole = 0.0, between = 0.0;

        for (size_t bin = 20; bin < half / 2; ++bin)
        {
            // Below half the fundamental the rounding gives 0, so 1 is used there. For key 100,
            // bin 3925 is near harmonic 2 at 3918.8, within its margin of 20 bins, and bin 900
            // counts as false. The margin grows because an error in tuning grows with the
            // harmonic.
            const auto harmonic = std::max (1.0, std::round (bin / fundamental));
            whole += getPower (bin);
            between += std::abs (bin - harmonic * fundamental) > 10.0 + 5.0 * harmonic ? getPower (bin) : 0.0;
        }

        return 10.0 * std::log10 (between / whole);
    }

    double repeatUnderPedal (Piano& piano)
    {
        piano.send (juce::MidiMessage::controllerEvent (1, 64, 127));
        double first = 0.0, last = 0.0;

        for (int i = 0; i < 12; ++i)
        {
            piano.press (60, 80);
            // The pedal keeps the earlier strokes sounding, so this level includes them; if they
            // piled up, the last would exceed the first.
            last = getLevel (piano.play (0.2));
            piano.release (60);
            first = i == 0 ? last : first;
        }

        return last - first;
    }
}

TEST_CASE ("the piano answers velocity, wheels, pedals and knobs evenly")
{
    const struct
    {
        const char* what;
        double lowest, highest;
        double (*measure) (Piano&);
    }
    rows[] =
    {
        { "dB from velocity 20 to 120, lowest key",    14.0,   18.0, getVelocityRange<28> },
        { "dB from velocity 20 to 120, middle",        19.0,   25.0, getVelocityRange<60> },
        { "dB from velocity 20 to 120, high",          19.0,   25.0, getVelocityRange<98> },
        { "dB between neighbouring keys, at most",      0.0,    2.0, getLargestStepBetweenKeys },
        { "cents, pitch wheel",                       198.0,  202.0, bendByWheel },
        { "dB, expression pedal half way",            -14.0,  -10.0, lowerByPedal<64> },
        { "dB, expression pedal up",                 -200.0,  -60.0, lowerByPedal<0> },
        { "dB, tremolo between the sides",             25.0,   45.0, getTremolo<Tremolo::balance> },
        { "dB, tremolo by the wheel alone",            25.0,   45.0, getTremolo<Tremolo::balance, 0, 127> },
        { "dB, tremolo by knob and wheel",             25.0,   45.0, getTremolo<Tremolo::balance, 100, 127> },
        { "dB, tremolo by the wheel half way",          5.0,   15.0, getTremolo<Tremolo::balance, 0, 64> },
        { "dB, tremolo with neither",                   0.0,    1.0, getTremolo<Tremolo::balance, 0, 0> },
        { "dB, middle of the wheel's tremolo",         -3.0,    3.0, getTremolo<Tremolo::middle, 0, 64> },
        { "dB, tremolo of the loudness",                0.0,    3.0, getTremolo<Tremolo::loudness> },
        { "dBFS, direct current with drive",         -200.0,  -85.0, getDirectCurrent },
        { "dBFS above 9 kHz when the tone jumps",    -200.0,  -75.0, getTickOfTone },
        { "dB, damped without pedal",                -200.0,  -60.0, fade<0> },
        { "dB, damped with the pedal half way",       -40.0,  -15.0, fade<32> },
        { "dB, damped with the pedal nearly down",    -10.0,   -1.0, fade<63> },
        { "dB, held by the pedal",                     -0.5,    0.5, fade<64> },
        { "dB, pedal half way while a note fades",    -40.0,  -15.0, fade<0, 63> },
        { "dB, pedal lifted half way",                -10.0,   -1.0, fade<127, 63> },
        { "dB, false tones of a hard high key",      -200.0,  -55.0, getFalseTones<100, 110> },
        { "dB, false tones of a soft key below",     -200.0,  -65.0, getFalseTones<86, 30> },
        { "dB, twelfth stroke under the pedal",        -1.0,    1.0, repeatUnderPedal }
    };

    for (const auto& row : rows)
    {
        Piano piano;
        piano.turn ("Room", 0.0f);
        const auto value = row.measure (piano);

        if (std::getenv ("ORVA_PRINT") != nullptr)
            std::cout << juce::String (value, 2).paddedLeft (' ', 8) << " " << row.what << std::endl;

        CAPTURE (row.what);
        // A result that is not a number fails both checks, since comparisons with it are false.
        CHECK (value >= row.lowest);
        CHECK (value <= row.highest);
    }
}

TEST_CASE ("a host may automate the effects: the audio thread takes neither memory nor locks for it")
{
    Piano piano;
    piano.play (0.1);
    piano.plugin->setNonRealtime (false);
    juce::AudioBuffer<float> block (piano.plugin->getTotalNumOutputChannels(), 441);
    juce::MidiBuffer midi;

    // Switching an effect on or off still takes one lock, for the list of those who want to know.
    const struct { const char* name; int numSwitchedEffects; } parameters[] { { "Room", 1 }, { "Phaser depth", 1 }, { "Chorus depth", 2 }, { "Delay level", 1 },
                                                                              { "Speaker", 1 }, { "Kind of room", 0 }, { "Equaliser", 1 } };

    for (const auto& parameter : parameters)
    {
        // The two ends may switch an effect, so its locks are allowed there. From 1 to 0.9 and 0.6
        // it stays on: "Chorus depth" may count 2 at 1.0, but none at 0.9.
        for (const auto position : { 0.0f, 1.0f, 0.9f, 0.6f })
        {
            juce::Thread::sleep (10);       // a host that is ahead of the clock has time to wait
            piano.turn (parameter.name, position);
            // Made after the knob is turned and stopped before a failure is written, so that only
            // the block counts.
            RealtimeWatch watch;
            piano.plugin->processBlock (block, midi);
            watch.stop();

            if (watch.numViolations() > (position == 0.0f || position == 1.0f ? parameter.numSwitchedEffects : 0))
                FAIL_CHECK (parameter.name << " at " << position << ": " << watch.describeFirst());
        }
    }

    // The last files that were chosen are loaded.
    for (const auto& [module, file] : { std::pair ("Speaker", "Suitcase Speaker"), std::pair ("Room", "Hall") })
    {
        const auto* player = dynamic_cast<AudioSampleProcessor*> (Processor::findProcessorWithId (piano.plugin->getMainSynthChain(), module));
        // Loading may end after the last block, so this waits for the file instead of looking
        // once.
        CHECK (waitUntil ([&] { return player->getDisplayedFile().reference.contains (file); }));
    }
}

} // namespace orva::test
