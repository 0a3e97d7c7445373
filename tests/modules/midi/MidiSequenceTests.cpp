#include "core/controller/SamplesPerQuarter.h"
#include "modules/midi/OrvaMidiSequence.h"
#include "tests/support/player/RunLength.h"

#include <doctest/doctest.h>

using namespace orva;
using namespace orva::test;

using Midi = juce::MidiMessage;

namespace
{
    juce::MidiFile createFile (int division, std::initializer_list<std::vector<Midi>> tracks)
    {
        juce::MidiFile file;
        file.setTicksPerQuarterNote (division);

        for (auto& messages : tracks)
        {
            juce::MidiMessageSequence track;

            for (auto& message : messages)
                track.addEvent (message);

            track.updateMatchedPairs();
            file.addTrack (track);
        }

        return file;
    }

    Midi on (int note, double tick)     { return Midi::noteOn (1, note, juce::uint8 (100)).withTimeStamp (tick); }
    Midi off (int note, double tick)    { return Midi::noteOff (1, note).withTimeStamp (tick); }

    /** "tick: bytes" of every event of every track. */
    juce::String describe (const OrvaMidiSequence& sequence)
    {
        juce::String text;

        for (int i = 0; i < sequence.getNumTracks(); ++i)
        {
            const auto track = sequence.copyTrack (i);
            text << "[";

            for (auto* event : *track)
                text << " " << juce::roundToInt (event->message.getTimeStamp()) << ":" << juce::String::toHexString (event->message.getRawData(), event->message.getRawDataSize(), 0);

            text << " ]";
        }

        return text;
    }
}

TEST_CASE ("MIDI sequence: a file's notes and controllers at 960 ticks a quarter, and nothing else")
{
    OrvaMidiSequence sequence;
    sequence.loadFrom (createFile (480, { { Midi::tempoMetaEvent (500000), Midi::timeSignatureMetaEvent (3, 4) },
                                          { on (60, 0), Midi::controllerEvent (1, 7, 90).withTimeStamp (10), off (60, 240), Midi::endOfTrack().withTimeStamp (9999) } }));

    CHECK (describe (sequence) == "[ 0:903c64 20:b0075a 480:803c00 ]");
    CHECK (sequence.getTimeSignature().nominator == 3.0);
    CHECK (sequence.getTimeSignature().numBars == 7.0);
    CHECK (sequence.getLengthInQuarters() == 21.0);
}

TEST_CASE ("MIDI sequence: a file is as long as its bars until the end of its tracks")
{
    const struct { double lastNoteOff, endOfTrack, numBars; } cases[]
    {
        { 3800, 0, 1 }, { 3800, 7680, 2 }, { 3840, 3840, 1 }, { 4079, 0, 1 }, { 4080, 0, 2 }, { 100, 0, 1 }
    };

    for (const auto& c : cases)
    {
        CAPTURE (c.lastNoteOff);
        CAPTURE (c.endOfTrack);
        OrvaMidiSequence sequence;
        sequence.loadFrom (createFile (960, { { on (60, 0), off (60, c.lastNoteOff), Midi::endOfTrack().withTimeStamp (juce::jmax (c.endOfTrack, c.lastNoteOff)) } }));
        CHECK (sequence.getTimeSignature().numBars == c.numBars);
    }
}

static void setLengthInQuarters (OrvaMidiSequence& sequence, double quarters)
{
    auto signature = sequence.getTimeSignature();
    signature.setLengthInQuarters (quarters);
    sequence.setTimeSignature (signature);
}

TEST_CASE ("MIDI sequence: stored sequences are read, compressed or not, and come back equal")
{
    for (auto* data : { "63.nT6K8ShLQF..MQEZjA...X..A.P.miRSTI2Z....b..j7P1ffAHO.LHXvF.PGBTjHo0g.EHR..v+u..P2ebE",
                        "50.MQEZjA...X..A.P.miRSTI2Z....b..j7P1ffAHO.LHXvF.PGBTjHo0g.EHR..v+u.." })
    {
        OrvaMidiSequence sequence, again;
        sequence.restoreFromValueTree ({ "MidiFile", { { "ID", "Loop 1" }, { "Data", data } },
                                         { { "TimeSignature", { { "NumBars", 2.0 }, { "Nominator", 3.0 }, { "Denominator", 4.0 }, { "LoopStart", 0.8 }, { "LoopEnd", 0.5 } } } } });

        CHECK (describe (sequence) == "[ 0:903c64 480:803c00 960:b00140 1920:91485a 2880:814800 ]");
        CHECK (sequence.getId() == "Loop 1");
        CHECK (sequence.getLengthInQuarters() == 6.0);
        CHECK (sequence.getTimeSignature().loopStart == 0.5);

        again.restoreFromValueTree (sequence.exportAsValueTree());
        CHECK (again.exportAsValueTree().isEquivalentTo (sequence.exportAsValueTree()));
    }
}

TEST_CASE ("MIDI sequence: events in samples lead back to the same notes")
{
    OrvaMidiSequence sequence;
    sequence.loadFrom (createFile (960, { { on (60, 0), off (60, 1), on (62, 1919), off (62, 1920), on (64, 333), off (64, 1000) } }));
    setLengthInQuarters (sequence, 2.0);
    const auto events = sequence.getEventList (44100.0, 137.0);

    REQUIRE (events.size() == 4);       // the last one has no length left before the end
    CHECK (events[0].getEventId() == events[1].getEventId());
    CHECK (events[2].getTimeStamp() == static_cast<int> (333.0 / 960.0 * 19313.0));

    sequence.replaceCurrentTrack (events, 44100.0, 137.0);
    const auto again = sequence.getEventList (44100.0, 137.0);
    CHECK (std::equal (events.begin(), events.end(), again.begin(), again.end(), [] (auto& a, auto& b) { return a.getTimeStamp() == b.getTimeStamp() && a.getNoteNumber() == b.getNoteNumber(); }));
}

TEST_CASE ("MIDI sequence: what scripts write on a beat stands there, at any tempo")
{
    for (const auto tempo : { 61.3, 90.0, 125.0, 133.0, 179.9 })
        for (const auto quarter : { 0.25, 0.5, 1.0, 4.0, 64.0, 400.0 })
        {
            OrvaEvent on (OrvaEvent::Type::NoteOn, 60, 100);
            on.setTimeStamp (static_cast<int> (quarter * getSamplesPerQuarter (44100.0, tempo)));
            CHECK (OrvaMidiSequence::createTrack ({ on }, 44100.0, tempo, 0.0)->getEventTime (0) == quarter * 960.0);
        }
}

TEST_CASE ("MIDI sequence: a picture of its notes")
{
    OrvaMidiSequence sequence;
    sequence.loadFrom (createFile (960, { { on (60, 0), off (60, 480), on (60, 960), off (60, 1440), Midi::controllerEvent (1, 1, 1).withTimeStamp (1920) } }));
    setLengthInQuarters (sequence, 2.0);

    const auto list = sequence.getRectangleList (200.0f, 128.0f);
    REQUIRE (list.getNumRectangles() == 2);
    CHECK (list.getRectangle (1) == juce::Rectangle<float> (100.0f, 67.0f, 50.0f, 1.0f));
    CHECK (sequence.getRectangleList (0.0f, 0.0f).getRectangle (1) == juce::Rectangle<float> (0.5f, 67.0f / 128.0f, 0.25f, 1.0f / 128.0f));

    // JUCE may write outside of its memory for a note that is millions of pixels long.
    sequence.loadFrom (createFile (960, { { on (60, 0), off (60, 0x0fffffff) } }));
    setLengthInQuarters (sequence, 1.0);
    CHECK (sequence.getRectangleList (200.0f, 128.0f).getBounds().getRight() == 200.0f);
}

TEST_CASE ("MIDI sequence: damaged files are refused or cut")
{
    juce::MemoryOutputStream output;
    createFile (480, { { Midi::timeSignatureMetaEvent (6, 8), Midi::textMetaEvent (3, "Name") },
                       { on (60, 0), off (60, 240), Midi::createSysExMessage ("abc", 3).withTimeStamp (250), on (62, 480), Midi::pitchWheel (1, 9000).withTimeStamp (500), off (62, 900) } }).writeTo (output);

    const auto original = output.getMemoryBlock();
    juce::Random random (randomTestSeed());

    for (int i = 0; i < (isLongRun() ? 1000000 : 20000); ++i)
    {
        auto damaged = original;

        for (int n = random.nextInt (4); n >= 0; --n)
            damaged[random.nextInt (static_cast<int> (damaged.getSize()))] = static_cast<char> (random.nextInt (256));

        if (random.nextBool())
            damaged.setSize (static_cast<size_t> (random.nextInt (static_cast<int> (damaged.getSize()))));

        juce::MemoryInputStream input (damaged, false);
        juce::MidiFile file;
        file.readFrom (input);

        OrvaMidiSequence sequence;
        sequence.loadFrom (file);
        const auto length = sequence.getLengthInTicks();
        REQUIRE (length >= 0.0);
        REQUIRE (length < 1.0e9);

        for (int t = 0; t < sequence.getNumTracks(); ++t)
        {
            const auto track = sequence.copyTrack (t);

            for (auto* event : *track)
                REQUIRE (event->message.getRawData()[1] < 128);
        }

        auto tree = sequence.exportAsValueTree();
        auto text = tree["Data"].toString();
        tree.setProperty ("Data", text.replaceSection (random.nextInt (juce::jmax (1, text.length())), 1, juce::String (random.nextInt (10))), nullptr);

        if (i % 16 == 0)
            sequence.restoreFromValueTree (tree);
    }
}
