#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** The event that travels through MIDI processors and voices: 16 bytes, copied by value.

    An event with every field 0 but type and channel is valid. The time stamp counts samples from the start of the
    block (or of a sequence) and fits 28 bits; greater ones are limited, so that they never touch the flags.
*/
class OrvaEvent
{
public:
    enum class Type : uint8_t
    {
        Empty,
        NoteOn,
        NoteOff,
        Controller,
        PitchBend,
        Aftertouch,
        AllNotesOff,
        SongPosition,
        MidiStart,
        MidiStop,
        VolumeFade,
        PitchFade,
        TimerEvent,
        ProgramChange,
        numTypes
    };

    static constexpr int maxTimeStamp = 0x0fffffff;
    static constexpr int maxFadeTime = 0x7fff;
    static constexpr int silentGain = -100;

    OrvaEvent() = default;

    OrvaEvent (Type eventType, int number, int value, int eventChannel = 1) noexcept
        : type (eventType), channel ((uint8_t) eventChannel), noteNumber ((uint8_t) number), velocity ((uint8_t) value)
    {
    }

    /** A system message gives an empty event. A note-on without velocity is a note-off. */
    explicit OrvaEvent (const juce::MidiMessage&);

    /** Note numbers include the transpose amount; the message's time stamp is 0. Types that MIDI doesn't know give an
        empty system-exclusive message. */
    juce::MidiMessage toMidiMessage() const;

    /** Ends all that the event with this id started to play, or moves it, within the fade time. */
    static OrvaEvent createVolumeFade (uint16_t eventId, int fadeTimeMilliseconds, int targetGainDecibels) noexcept;
    static OrvaEvent createPitchFade (uint16_t eventId, int fadeTimeMilliseconds, int coarseDetune, int fineDetune) noexcept;

    /** An artificial event whose channel is the index of the synthesiser timer that fired. */
    static OrvaEvent createTimerEvent (int timerIndex, int timeStamp) noexcept;

    /** The name of a type; "Undefined" for a number that is none. */
    static const char* getTypeString (Type) noexcept;

    //==============================================================================
    Type getType() const noexcept               { return type; }
    void setType (Type newType) noexcept        { type = newType; }

    bool isEmpty() const noexcept               { return type == Type::Empty; }
    bool isNoteOn() const noexcept              { return type == Type::NoteOn; }
    bool isNoteOff() const noexcept             { return type == Type::NoteOff; }
    bool isNoteOnOrOff() const noexcept         { return isNoteOn() || isNoteOff(); }
    bool isController() const noexcept          { return type == Type::Controller; }
    bool isControllerOfType (int number) const noexcept { return isController() && noteNumber == number; }
    bool isPitchBend() const noexcept           { return type == Type::PitchBend; }
    bool isAftertouch() const noexcept          { return type == Type::Aftertouch; }
    bool isAllNotesOff() const noexcept         { return type == Type::AllNotesOff; }

    /** "All sound off" and "all notes off", as a host's panic button sends them for each channel. */
    bool isSoundOffController() const noexcept  { return isControllerOfType (120); }
    bool isNotesOffController() const noexcept  { return isControllerOfType (123); }

    /** From now on no key counts as held. */
    bool releasesAllKeys() const noexcept       { return isAllNotesOff() || isSoundOffController() || isNotesOffController(); }

    /** The sustain and the sostenuto pedal. */
    bool isPedal() const noexcept               { return isControllerOfType (64) || isControllerOfType (66); }
    bool isPedalDown() const noexcept           { return isPedal() && velocity > 63; }

    bool isTimerEvent() const noexcept          { return type == Type::TimerEvent; }
    bool isProgramChange() const noexcept       { return type == Type::ProgramChange; }

    /** 1 to 16 for channel messages. */
    int getChannel() const noexcept             { return channel; }
    void setChannel (int newChannel) noexcept   { channel = (uint8_t) newChannel; }
    int getTimerIndex() const noexcept          { return channel; }

    int getNoteNumber() const noexcept          { return noteNumber; }
    void setNoteNumber (int number) noexcept    { noteNumber = (uint8_t) number; }
    int getVelocity() const noexcept            { return velocity; }
    void setVelocity (int value) noexcept       { velocity = (uint8_t) value; }
    float getFloatVelocity() const noexcept     { return (float) velocity / 127.0f; }

    int getControllerNumber() const noexcept          { return noteNumber; }
    void setControllerNumber (int number) noexcept    { noteNumber = (uint8_t) number; }
    int getControllerValue() const noexcept           { return velocity; }
    void setControllerValue (int value) noexcept      { velocity = (uint8_t) value; }

    /** The pressure of one key, or of the whole channel. */
    int getAftertouchValue() const noexcept           { return isChannelPressure() ? noteNumber : velocity; }
    bool isChannelPressure() const noexcept           { return isAftertouch() && startOffset != 0; }

    /** 0 to 16383, with 8192 in the middle. */
    int getPitchBendValue() const noexcept            { return noteNumber + (velocity << 7); }
    void setPitchBendValue (int position) noexcept
    {
        noteNumber = (uint8_t) (position & 127);
        velocity = (uint8_t) ((position >> 7) & 127);
    }

    /** Semitones that are added to the note number when sounds are matched and when the event becomes MIDI. */
    int getTransposeAmount() const noexcept           { return transposeAmount; }
    void setTransposeAmount (int semitones) noexcept  { transposeAmount = (int8_t) semitones; }
    int getNoteNumberIncludingTransposeAmount() const noexcept { return noteNumber + transposeAmount; }

    /** In decibels, -100 to 36; -100 is silence. */
    int getGain() const noexcept                { return gain; }
    void setGain (int decibels) noexcept        { gain = (int8_t) juce::jlimit (silentGain, 36, decibels); }
    float getGainFactor() const noexcept        { return gain == 0 ? 1.0f : juce::Decibels::decibelsToGain ((float) gain, (float) silentGain); }

    /** In semitones and in cents. */
    int getCoarseDetune() const noexcept        { return coarseDetune; }
    void setCoarseDetune (int semitones) noexcept { coarseDetune = (int8_t) semitones; }
    int getFineDetune() const noexcept          { return fineDetune; }
    void setFineDetune (int cents) noexcept     { fineDetune = (int8_t) cents; }

    /** The frequency ratio of both detunes. */
    double getPitchFactor() const noexcept
    {
        return (coarseDetune | fineDetune) == 0 ? 1.0 : std::exp2 ((coarseDetune + fineDetune * 0.01) / 12.0);
    }

    /** Of volume and pitch fades, in milliseconds. */
    int getFadeTime() const noexcept            { return velocity * 128 + noteNumber; }

    /** Shared by a note-on and its note-off. On its way each controller has one as well, by its first channel and number. 0 is none. */
    uint16_t getEventId() const noexcept        { return eventId; }
    void setEventId (uint16_t id) noexcept      { eventId = id; }

    static constexpr int numNoteIds = 0x10000 - 16 * 128;
    uint16_t getControllerId() const noexcept   { return (uint16_t) (numNoteIds + ((channel - 1) & 15) * 128 + (noteNumber & 127)); }

    /** The sample inside its sounds at which a voice starts. */
    uint16_t getStartOffset() const noexcept        { return startOffset; }
    void setStartOffset (uint16_t samples) noexcept { startOffset = samples; }

    int getTimeStamp() const noexcept           { return (int) (timeStampAndFlags & (uint32_t) maxTimeStamp); }
    void setTimeStamp (int samples) noexcept
    {
        timeStampAndFlags = (timeStampAndFlags & ~timeStampBits) | (uint32_t) juce::jlimit (0, maxTimeStamp, samples);
    }

    void addToTimeStamp (int samples) noexcept
    {
        setTimeStamp ((int) juce::jlimit<int64_t> (0, maxTimeStamp, (int64_t) getTimeStamp() + samples));
    }

    /** An ignored event stays in its buffer, but nobody acts on it. */
    bool isIgnored() const noexcept             { return (timeStampAndFlags & ignoredBit) != 0; }
    void ignoreEvent (bool shouldBeIgnored) noexcept { setFlag (ignoredBit, shouldBeIgnored); }

    /** True for events that a module or script made. */
    bool isArtificial() const noexcept          { return (timeStampAndFlags & artificialBit) != 0; }
    void setArtificial (bool isNowArtificial = true) noexcept { setFlag (artificialBit, isNowArtificial); }

    bool operator== (const OrvaEvent&) const = default;

private:
    static constexpr uint32_t timeStampBits = 0x3fffffff, ignoredBit = 0x40000000, artificialBit = 0x80000000;

    void setFlag (uint32_t bit, bool on) noexcept { timeStampAndFlags = on ? (timeStampAndFlags | bit) : (timeStampAndFlags & ~bit); }

    Type type = Type::Empty;
    uint8_t channel = 0, noteNumber = 0, velocity = 0;
    int8_t transposeAmount = 0, gain = 0, coarseDetune = 0, fineDetune = 0;
    uint16_t eventId = 0, startOffset = 0;
    uint32_t timeStampAndFlags = 0;
};

static_assert (sizeof (OrvaEvent) == 16 && std::is_trivially_copyable_v<OrvaEvent>);

} // namespace orva
