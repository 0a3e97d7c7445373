#pragma once

#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** The tracks of a MIDI file as they lie on the disk. What a track plays can be replaced; everything else keeps its bytes. */
class MidiFileTracks
{
public:
    /** A new file without tracks. */
    explicit MidiFileTracks (int ticksPerQuarter);

    /** Throws std::runtime_error when the bytes are no MIDI file that can be kept whole. */
    explicit MidiFileTracks (const juce::MemoryBlock& file);

    int getNumTracks() const noexcept               { return numTracks; }

    /** Ticks for a quarter note; negative when the file counts frames of a film. */
    int getDivision() const noexcept                { return division; }

    /** Replaces the channel messages, the time signature at the beginning, and the end. Tempo, names and whatever else the track says
        stay. All times in ticks of the file. */
    void replaceNotes (int trackIndex, const juce::MidiMessageSequence& messages, const juce::MidiMessage& timeSignature, double endTick);

    void addTrack (const juce::MidiMessageSequence&);

    juce::MemoryBlock write() const;

private:
    struct Event
    {
        juce::int64 tick = 0;
        std::vector<juce::uint8> bytes;
    };

    using Bytes = std::vector<juce::uint8>;

    struct Chunk
    {
        bool isTrack = false;
        Bytes bytes;            // with the chunk's head
    };

    static std::vector<Event> readOtherEvents (const Bytes& track);
    static Bytes writeTrack (std::vector<Event>, juce::int64 endTick);

    std::vector<Chunk> chunks;  // behind the header
    Bytes header;
    int numTracks = 0, division = 0;
};

} // namespace orva
