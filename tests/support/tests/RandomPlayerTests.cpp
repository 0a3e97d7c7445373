#include "base/threads/ThreadTime.h"
#include "tests/support/RandomTest.h"
#include "tests/support/player/Sanitizers.h"

#include <doctest/doctest.h>
#include <juce_core/juce_core.h>
#include <array>
#include <atomic>
#include <thread>

using namespace orva::test;

namespace
{
/** Sine voices with soft edges, and one fault to choose. */
class FaultyOrgan : public PlayedInstrument
{
public:
    enum class Fault { none, cutsNotes, forgetsNoteOffs, isSlow, divides };
    std::atomic<Fault> fault { Fault::none };

    int numOutputs() const override     { return 2; }

    void prepare (double newRate, int) override
    {
        rate = newRate;
        notes = {};
    }

    void process (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override
    {
        auto next = midi.begin();

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            for (; next != midi.end() && (*next).samplePosition == i; ++next)
                handle ((*next).getMessage());

            float sum = 0.0f;

            for (auto& note : notes)
                sum += note.next (rate);

            buffer.setSample (0, i, sum);
            buffer.setSample (1, i, -sum);
        }

        if (fault == Fault::isSlow)
            for (const auto end = orva::getThreadSeconds() + 0.015; orva::getThreadSeconds() < end;) {}
    }

private:
    struct Note
    {
        double phase = 0.0, frequency = 0.0;
        float level = 0.0f, target = 0.0f;

        float next (double rate)
        {
            level += 0.003f * (target - level);
            phase += frequency / rate;
            return level * static_cast<float> (std::sin (phase * juce::MathConstants<double>::twoPi));
        }
    };

    void handle (const juce::MidiMessage& message)
    {
        auto& note = notes[static_cast<size_t> (message.getNoteNumber() & 127)];

        if (message.isNoteOn())
        {
            note.frequency = juce::MidiMessage::getMidiNoteInHertz (message.getNoteNumber());
            note.target = fault == Fault::divides ? std::numeric_limits<float>::quiet_NaN() : 0.1f;
        }
        else if (message.isNoteOff() && fault != Fault::forgetsNoteOffs)
        {
            note.target = 0.0f;

            if (fault == Fault::cutsNotes)
                note.level = 0.0f;
        }
    }

    double rate = 44100.0;
    std::array<Note, 128> notes;
};
}

TEST_CASE ("the random player hears what is wrong with an instrument")
{
    using Fault = FaultyOrgan::Fault;

    struct Case { Fault fault; std::string reported; };
    const Case cases[] = {
        { Fault::none, "" },
        { Fault::cutsNotes, "click" },
        { Fault::forgetsNoteOffs, "hanging note" },
        { Fault::isSlow, "late block" },
        { Fault::divides, "bad samples" },
    };

    for (auto& [fault, reported] : cases)
    {
        for (bool onOneThread : { true, false })
        {
            FaultyOrgan organ;
            organ.fault = fault;
            int numActions = 0;
            RandomPlayer player (organ, { { "nothing", [&] (juce::Random&) { ++numActions; } } });

            const auto problems = player.play ({ .seconds = 0.3, .changingBlockSizes = true, .onOneThread = onOneThread,
                                                 .releaseSeconds = 0.3, .notesPerSecond = 30.0, .restartsAudio = false });

            INFO (reported << (onOneThread ? " on one thread: " : ": ") << problems.joinIntoString ("\n").toStdString());
            CHECK (numActions > 0);
            CHECK (problems.isEmpty() == (fault == Fault::none || (ORVA_UNDER_SANITIZER && fault == Fault::isSlow)));


            if (! problems.isEmpty())
                CHECK (problems[0].startsWith (reported.c_str()));
        }
    }
}

TEST_CASE ("clicks are told from attacks and noise")
{
    struct Case { std::string name; int numClicks; std::function<float (int)> signal; };

    juce::Random random (1);
    const auto sine = [] (int i) { return 0.5f * std::sin (0.06f * static_cast<float> (i)); };

    const Case cases[] = {
        { "steady sine", 0, sine },
        { "noise from silence", 0, [&] (int i) { return i < 5000 ? 0.0f : random.nextFloat() - 0.5f; } },
        { "saw tone", 0, [] (int i) { return static_cast<float> (i % 200) / 200.0f - 0.5f; } },
        { "hammer", 0, [&] (int i) { return i < 5000 ? 0.0f : std::exp (-0.002f * static_cast<float> (i - 5000)) * std::sin (0.4f * static_cast<float> (i - 5000)); } },
        { "cut sine", 1, [&] (int i) { return i < 5010 ? sine (i) : 0.0f; } },
        { "gain jump", 1, [&] (int i) { return i < 5010 ? sine (i) : 0.8f * sine (i); } },
        { "lost samples", 2, [&] (int i) { return i > 5010 && i < 5050 ? 0.0f : sine (i); } },
    };

    for (auto& [name, numClicks, signal] : cases)
    {
        ClickDetector detector;
        detector.prepare (44100.0);
        std::vector<juce::int64> found;

        for (int i = 0; i < 10000; ++i)
        {
            const auto sample = signal (i);
            detector.process (&sample, 1, [&] (ClickDetector::Click click) { found.push_back (click.sample); });
        }

        INFO (name);
        REQUIRE (found.size() == static_cast<size_t> (numClicks));
        CHECK ((found.empty() || std::abs (found[0] - 5010) <= 2));
    }
}
