#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace host
{

/** The notes to play, with the time as a host's transport tells it. */
class Song
{
public:
    /** Some chords of its own, for when there is no file. */
    Song();

    /** Ends the program with a message when the file is no MIDI file. */
    explicit Song (const juce::File& midiFile);

    double getLength() const                { return events.getEndTime(); }

    /** Adds the events of a block that starts at that sample. */
    void addEvents (juce::MidiBuffer&, juce::int64 start, int numSamples, double sampleRate) const;

    juce::AudioPlayHead::PositionInfo getPosition (double seconds, double sampleRate) const;

private:
    struct Tempo
    {
        double seconds, quarterNotes, beatsPerMinute;
    };

    void readTempos (const juce::MidiFile&);

    juce::MidiMessageSequence events;       // times in seconds
    std::vector<Tempo> tempos;              // at least one, the first at 0
};

} // namespace host
