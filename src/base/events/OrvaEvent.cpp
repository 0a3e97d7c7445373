#include "base/events/OrvaEvent.h"

namespace orva
{

namespace
{
OrvaEvent::Type typeOfStatus (int status, int secondByte)
{
    using Type = OrvaEvent::Type;

    switch (status & 0xf0)
    {
        case 0x80: return Type::NoteOff;
        case 0x90: return secondByte != 0 ? Type::NoteOn : Type::NoteOff;
        case 0xa0: return Type::Aftertouch;
        case 0xb0: return Type::Controller;
        case 0xc0: return Type::ProgramChange;
        case 0xd0: return Type::Aftertouch;
        case 0xe0: return Type::PitchBend;
        default:   return Type::Empty;
    }
}

OrvaEvent createFade (OrvaEvent::Type type, uint16_t eventId, int fadeTimeMilliseconds)
{
    const auto time = juce::jlimit (0, OrvaEvent::maxFadeTime, fadeTimeMilliseconds);

    OrvaEvent fade (type, time % 128, time / 128);
    fade.setEventId (eventId);
    fade.setArtificial();
    return fade;
}
} // namespace

OrvaEvent::OrvaEvent (const juce::MidiMessage& message)
{
    const auto* data = message.getRawData();
    const auto size = message.getRawDataSize();

    const int status = size > 0 ? data[0] : 0;
    const int first = size > 1 ? data[1] : 0;
    const int second = size > 2 ? data[2] : 0;

    type = typeOfStatus (status, second);

    if (type == Type::Empty)
        return;

    channel = (uint8_t) ((status & 15) + 1);
    noteNumber = (uint8_t) first;
    velocity = (uint8_t) second;

    if ((status & 0xf0) == 0xd0)
        startOffset = 1;    // tells channel pressure from key pressure

    setTimeStamp ((int) juce::jlimit (0.0, (double) maxTimeStamp, message.getTimeStamp()));
}

juce::MidiMessage OrvaEvent::toMidiMessage() const
{
    const auto nibble = juce::jlimit (0, 15, channel - 1);
    const auto transposedNote = getNoteNumberIncludingTransposeAmount() & 127;
    const auto number = noteNumber & 127;
    const auto value = velocity & 127;

    switch (type)
    {
        case Type::NoteOn:        return { 0x90 | nibble, transposedNote, juce::jmin (127, (int) velocity) };
        case Type::NoteOff:       return { 0x80 | nibble, transposedNote, 0 };
        case Type::Aftertouch:    return isChannelPressure() ? juce::MidiMessage (0xd0 | nibble, number) : juce::MidiMessage (0xa0 | nibble, number, value);
        case Type::Controller:    return { 0xb0 | nibble, number, value };
        case Type::AllNotesOff:   return { 0xb0 | nibble, 123, 0 };
        case Type::ProgramChange: return { 0xc0 | nibble, number };
        case Type::PitchBend:     return { 0xe0 | nibble, number, (velocity | (noteNumber >> 7)) & 127 };
        default:                  return {};
    }
}

OrvaEvent OrvaEvent::createVolumeFade (uint16_t eventId, int fadeTimeMilliseconds, int targetGainDecibels) noexcept
{
    auto fade = createFade (Type::VolumeFade, eventId, fadeTimeMilliseconds);
    fade.setGain (targetGainDecibels);
    return fade;
}

OrvaEvent OrvaEvent::createPitchFade (uint16_t eventId, int fadeTimeMilliseconds, int coarseDetune, int fineDetune) noexcept
{
    auto fade = createFade (Type::PitchFade, eventId, fadeTimeMilliseconds);
    fade.setCoarseDetune (coarseDetune);
    fade.setFineDetune (fineDetune);
    return fade;
}

OrvaEvent OrvaEvent::createTimerEvent (int timerIndex, int timeStamp) noexcept
{
    OrvaEvent event (Type::TimerEvent, 0, 0, timerIndex);
    event.setTimeStamp (timeStamp);
    event.setArtificial();
    return event;
}

const char* OrvaEvent::getTypeString (Type type) noexcept
{
    static constexpr std::array<const char*, (size_t) Type::numTypes> names {
        "Empty", "NoteOn", "NoteOff", "Controller", "PitchBend", "Aftertouch", "AllNotesOff", "SongPosition",
        "MidiStart", "MidiStop", "VolumeFade", "PitchFade", "TimerEvent", "ProgramChange"
    };

    return type < Type::numTypes ? names[(size_t) type] : "Undefined";
}

} // namespace orva
