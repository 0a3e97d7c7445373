/*
 * Holds a song as one sequence of MIDI events in seconds, next to a list of tempo changes. The
 * events come from four built-in chords or from all tracks of a file. addEvents() turns their
 * times into sample offsets for one block, while getPosition() uses the tempos to turn a time into
 * beats.
 */
#include "tools/host/Song.h"

#include <juce_core/juce_core.h>

namespace host
{

namespace
{
constexpr double defaultTempo = 120.0;
}

Song::Song() : tempos { { 0.0, 0.0, defaultTempo } }
{
    struct Chord { double start; std::array<int, 4> notes; };
    constexpr Chord chords[] = { { 0.0, { 45, 60, 64, 67 } }, { 2.0, { 50, 60, 65, 69 } }, { 4.0, { 43, 59, 65, 69 } }, { 6.0, { 36, 59, 64, 67 } } };

    for (auto& chord : chords)
    {
        // The notes of a chord enter 0.25 s apart, each louder than the one before, and end
        // together. The last chord starts at 6 s, so the song is 7.9 s long.
        for (size_t i = 0; i < chord.notes.size(); ++i)
        {
            const auto start = chord.start + 0.25 * static_cast<double> (i);
            events.addEvent (juce::MidiMessage::noteOn (1, chord.notes[i], 0.5f + 0.1f * static_cast<float> (i)), start);
            events.addEvent (juce::MidiMessage::noteOff (1, chord.notes[i], 0.5f), chord.start + 1.9);
        }
    }

    events.sort();
}

Song::Song (const juce::File& file)
{
    juce::FileInputStream stream (file);
    juce::MidiFile midi;

    if (! stream.openedOk() || ! midi.readFrom (stream))
        juce::ConsoleApplication::fail ((file.existsAsFile() ? "Not a MIDI file: " : "There is no file ") + file.getFullPathName());

    // Has to come before the conversion, which replaces the ticks that the tempos are computed
    // from.
    readTempos (midi);
    midi.convertTimestampTicksToSeconds();

    for (int track = 0; track < midi.getNumTracks(); ++track)
        events.addSequence (*midi.getTrack (track), 0.0);

    // addEvents() stops at the first event behind its block, so the merged tracks must be in order
    // of time.
    events.sort();
}

void Song::readTempos (const juce::MidiFile& midi)
{
    tempos = { { 0.0, 0.0, defaultTempo } };
    const auto ticksPerQuarter = static_cast<double> (midi.getTimeFormat());

    if (ticksPerQuarter <= 0.0)     // the file counts frames, not beats
        return;

    juce::MidiMessageSequence changes;
    midi.findAllTempoEvents (changes);

    for (auto* change : changes)
    {
        const auto last = tempos.back();
        const auto quarterNotes = change->message.getTimeStamp() / ticksPerQuarter;
        // The time since the last change passes at the last tempo: a change at beat 4 after 120
        // bpm comes at 4 * 60 / 120 = 2 s.
        const auto seconds = last.seconds + (quarterNotes - last.quarterNotes) * 60.0 / last.beatsPerMinute;

        // Of several changes at one place the last one counts. A tempo at the very start thus
        // replaces the default, and the first entry stays at 0.
        if (quarterNotes == last.quarterNotes)
            tempos.pop_back();

        tempos.push_back ({ seconds, quarterNotes, 60.0 / change->message.getTempoSecondsPerQuarterNote() });
    }
}

void Song::addEvents (juce::MidiBuffer& buffer, juce::int64 start, int numSamples, double sampleRate) const
{
    // Looks from one sample earlier, so that rounding in the division can't skip an event at the
    // start; the offset sorts out what is too early.
    for (int i = events.getNextIndexAtTime (static_cast<double> (start - 1) / sampleRate); i < events.getNumEvents(); ++i)
    {
        const auto& message = events.getEventPointer (i)->message;
        // At 44100 Hz an event at 0.5 s is sample 22050, which is offset 34 in a block that starts
        // at 22016.
        const auto offset = static_cast<juce::int64> (message.getTimeStamp() * sampleRate) - start;

        if (offset >= numSamples)
            return;

        if (offset >= 0 && ! message.isMetaEvent())
            buffer.addEvent (message, static_cast<int> (offset));
    }
}

juce::AudioPlayHead::PositionInfo Song::getPosition (double seconds, double sampleRate) const
{
    auto tempo = tempos.front();

    for (auto& candidate : tempos)
        if (candidate.seconds <= seconds)
            tempo = candidate;

    juce::AudioPlayHead::PositionInfo position;
    position.setTimeInSeconds (seconds);
    position.setTimeInSamples (static_cast<juce::int64> (seconds * sampleRate));
    position.setBpm (tempo.beatsPerMinute);
    // With 60 bpm from beat 4 at 2 s, a time of 5 s is beat 4 + 3 * 60 / 60 = 7.
    position.setPpqPosition (tempo.quarterNotes + (seconds - tempo.seconds) * tempo.beatsPerMinute / 60.0);
    position.setTimeSignature (juce::AudioPlayHead::TimeSignature { 4, 4 });
    position.setIsPlaying (true);
    return position;
}

} // namespace host
