#include "base/events/OrvaEventBuffer.h"

#include <doctest/doctest.h>

using orva::OrvaEvent;
using orva::OrvaEventBuffer;
using Type = OrvaEvent::Type;
using juce::MidiMessage;

namespace
{
struct Bytes
{
    explicit Bytes (const MidiMessage& m) : data (m.getRawData(), m.getRawData() + m.getRawDataSize()) {}
    Bytes (std::initializer_list<int> values) : data (values.begin(), values.end()) {}
    bool operator== (const Bytes&) const = default;

    std::vector<int> data;
};

OrvaEvent at (int timeStamp, int number = 60)
{
    OrvaEvent e (Type::NoteOn, number, 100);
    e.setTimeStamp (timeStamp);
    return e;
}

std::vector<std::pair<int, int>> contents (const OrvaEventBuffer& buffer)
{
    std::vector<std::pair<int, int>> result;

    for (auto& e : buffer)
        result.emplace_back (e.getTimeStamp(), e.getNoteNumber());

    return result;
}

using Contents = std::vector<std::pair<int, int>>;
} // namespace

TEST_CASE ("MIDI messages become events")
{
    struct Case
    {
        MidiMessage message;
        Type type;
        int channel, number, value;
    };

    const Case cases[] {
        { MidiMessage (0x92, 60, 100), Type::NoteOn, 3, 60, 100 },
        { MidiMessage (0x92, 60, 0), Type::NoteOff, 3, 60, 0 },
        { MidiMessage (0x82, 60, 33), Type::NoteOff, 3, 60, 33 },
        { MidiMessage (0xb0, 123, 0), Type::Controller, 1, 123, 0 },
        { MidiMessage (0xef, 5, 64), Type::PitchBend, 16, 5, 64 },
        { MidiMessage (0xd0, 77), Type::Aftertouch, 1, 77, 0 },
        { MidiMessage (0xa0, 60, 77), Type::Aftertouch, 1, 60, 77 },
        { MidiMessage (0xc1, 9), Type::ProgramChange, 2, 9, 0 },
        { MidiMessage (0xf8), Type::Empty, 0, 0, 0 },
        { MidiMessage::createSysExMessage ("abc", 3), Type::Empty, 0, 0, 0 },
    };

    for (auto& c : cases)
    {
        const OrvaEvent e (c.message);
        CAPTURE (c.message.getDescription().toStdString());
        CHECK (e.getType() == c.type);
        CHECK (e.getChannel() == c.channel);
        CHECK (e.getNoteNumber() == c.number);
        CHECK (e.getVelocity() == c.value);
    }

    for (auto [stamp, expected] : { std::pair { -5.0, 0 }, { 1000.9, 1000 }, { 1.0e12, OrvaEvent::maxTimeStamp } })
    {
        const OrvaEvent e (MidiMessage (0x90, 60, 1, stamp));
        CHECK (e.getTimeStamp() == expected);
        CHECK_FALSE (e.isIgnored());
        CHECK_FALSE (e.isArtificial());
    }
}

TEST_CASE ("events become MIDI messages")
{
    auto transposed = [] (Type type, int number, int semitones)
    {
        OrvaEvent e (type, number, 200);
        e.setTransposeAmount (semitones);
        e.setTimeStamp (99);
        return e;
    };

    const std::pair<OrvaEvent, Bytes> cases[] {
        { transposed (Type::NoteOn, 120, 10), { 0x90, 2, 127 } },
        { transposed (Type::NoteOff, 5, -10), { 0x80, 123, 0 } },
        { OrvaEvent (Type::NoteOn, 60, 1, 0), { 0x90, 60, 1 } },
        { OrvaEvent (Type::NoteOn, 60, 1, 17), { 0x9f, 60, 1 } },
        { OrvaEvent (Type::PitchBend, 0, 64, 2), { 0xe1, 0, 64 } },
        { OrvaEvent (Type::Aftertouch, 77, 0), { 0xa0, 77, 0 } },
        { OrvaEvent (Type::AllNotesOff, 0, 5), { 0xb0, 123, 0 } },
        { OrvaEvent (Type::ProgramChange, 9, 5), { 0xc0, 9 } },
        { OrvaEvent (Type::TimerEvent, 9, 5), { 0xf0, 0xf7 } },
    };

    for (auto& [event, expected] : cases)
    {
        CAPTURE (std::string (OrvaEvent::getTypeString (event.getType())));
        CHECK (Bytes (event.toMidiMessage()) == expected);
        CHECK (event.toMidiMessage().getTimeStamp() == 0.0);
    }

    CHECK (std::string (OrvaEvent::getTypeString (Type::ProgramChange)) == "ProgramChange");
    CHECK (std::string (OrvaEvent::getTypeString (static_cast<Type> (14))) == "Undefined");
}

TEST_CASE ("time stamps and flags of an event don't touch each other")
{
    OrvaEvent e;
    e.ignoreEvent (true);
    e.setArtificial();
    e.setTimeStamp (1073741823);
    CHECK (e.getTimeStamp() == OrvaEvent::maxTimeStamp);

    e.addToTimeStamp (std::numeric_limits<int>::max());
    CHECK (e.getTimeStamp() == OrvaEvent::maxTimeStamp);

    e.setTimeStamp (10);
    e.addToTimeStamp (-11);
    CHECK (e.getTimeStamp() == 0);
    CHECK (e.isIgnored());
    CHECK (e.isArtificial());

    e.ignoreEvent (false);
    CHECK (e.isArtificial());
}

TEST_CASE ("fades carry their time, up to half a minute")
{
    CHECK (OrvaEvent::createVolumeFade (7, 1000, -200).getFadeTime() == 1000);
    CHECK (OrvaEvent::createVolumeFade (7, 1000, -200).getGainFactor() == 0.0f);
    CHECK (OrvaEvent::createPitchFade (7, 99999, -12, 0).getFadeTime() == 32767);
    CHECK (OrvaEvent::createPitchFade (7, 99999, -12, 0).getPitchFactor() == 0.5);
}

TEST_CASE ("an event buffer keeps the order of time stamps")
{
    OrvaEventBuffer buffer;
    buffer.addEvent (at (64, 1));
    buffer.addEvent (at (0, 2));
    buffer.addEvent (at (64, 3));
    buffer.addEvent (at (8, 4));
    CHECK (contents (buffer) == Contents { { 0, 2 }, { 8, 4 }, { 64, 1 }, { 64, 3 } });

    SUBCASE ("after changes in place")
    {
        buffer[0].setTimeStamp (64);
        buffer.sortTimeStamps();
        CHECK (contents (buffer) == Contents { { 8, 4 }, { 64, 2 }, { 64, 1 }, { 64, 3 } });
    }

    SUBCASE ("when blocks hand events on")
    {
        OrvaEventBuffer later;
        later.addEvent (at (64, 9));
        buffer.moveEventsFrom (64, later);
        later.addToTimeStamps (-64);
        CHECK (contents (buffer) == Contents { { 0, 2 }, { 8, 4 } });
        CHECK (contents (later) == Contents { { 0, 9 }, { 0, 1 }, { 0, 3 } });

        buffer.moveEventsBelow (8, later);
        CHECK (contents (buffer) == Contents { { 8, 4 } });
        CHECK (later.getNumUsed() == 4);
    }
}

TEST_CASE ("a full event buffer drops what comes, and an emptied one is clean")
{
    OrvaEventBuffer buffer;

    for (int i = 0; i < OrvaEventBuffer::capacity; ++i)
        REQUIRE (buffer.addEvent (at (i)));

    CHECK_FALSE (buffer.addEvent (at (0, 99)));
    CHECK (buffer[0].getNoteNumber() == 60);

    buffer.clear();
    CHECK (buffer.isEmpty());
    CHECK (*buffer.end() == OrvaEvent());
}

TEST_CASE ("events move to the nearest raster point inside their block")
{
    OrvaEventBuffer buffer;

    for (auto t : { 0, 4, 5, 12, 13, 61, 62 })
        buffer.addEvent (at (t));

    buffer.alignEventsToRaster (64);

    const int expected[] { 0, 0, 8, 8, 16, 56, 56 };

    for (int i = 0; i < buffer.getNumUsed(); ++i)
        CHECK (buffer[i].getTimeStamp() == expected[i]);
}
