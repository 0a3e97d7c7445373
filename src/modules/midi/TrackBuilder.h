#pragma once

#include <memory>
#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** Makes a track of notes whose ends are known.

    In a track, a note ends with the next note-off of its key and channel. So two notes of one key never overlap there: the earlier
    one ends where the later begins, and the later keeps its own end. Of two that begin together, the one added last stays. */
class TrackBuilder
{
public:
    using Track = juce::MidiMessageSequence;

    /** The time stamps say when it begins and ends; the end takes the key and channel of the beginning. One that ends before it begins
        becomes as short as possible. */
    void addNote (const juce::MidiMessage& noteOn, const juce::MidiMessage& noteOff);

    /** Adds a note that nobody ends, or anything that is no note. */
    void addMessage (const juce::MidiMessage&);

    /** Adds what a track holds, with its pairs. */
    void addTrack (const Track&);

    std::unique_ptr<Track> create();

private:
    struct Note
    {
        juce::MidiMessage noteOn, noteOff;
        bool hasEnd = true;
    };

    std::vector<Note> notes;
    std::vector<juce::MidiMessage> others;
};

} // namespace orva
