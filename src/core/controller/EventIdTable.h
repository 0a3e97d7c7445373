#pragma once

#include <array>
#include <atomic>
#include <vector>
#include "base/events/OrvaEventBuffer.h"

namespace orva
{

/** Gives each note-on its own id, and each note-off the id of the note that it ends. */
class EventIdTable
{
public:
    EventIdTable();

    /** Audio thread, for the notes that come from the host. A note-off without a note is marked as ignored. */
    void assignIds (OrvaEventBuffer&) noexcept;

    //==============================================================================
    // Any thread, since scripts play notes on all of theirs.

    /** For a note-on that a module or script makes: sets its id and remembers it. */
    void registerArtificialNoteOn (OrvaEvent&) noexcept;

    /** The id of the last artificial note-on of this channel and note, or 0. */
    juce::uint16 getLastArtificialNoteOnId (int channel, int noteNumber) const noexcept;

    /** The artificial note-on with this id, for whoever stops the note: the table forgets it. Empty when it was too long ago. */
    OrvaEvent takeArtificialNoteOn (juce::uint16 eventId) noexcept;

    /** The note from the host with this id, for a script that stops it; empty when it was too long ago or is stopped already. */
    OrvaEvent takeHostNoteOn (juce::uint16 eventId) noexcept;

    /** A note from the host whose key is up, which a script may have held back; empty when there is no further one. */
    OrvaEvent takeReleasedHostNote (int channel, int noteNumber) noexcept;

private:
    static constexpr int numChannels = 16, numNotes = 128;

    template <typename Type>
    using PerNote = std::array<std::array<Type, numNotes>, numChannels>;

    juce::uint16 getNextId() noexcept;
    void noteOn (OrvaEvent&) noexcept;
    void noteOff (OrvaEvent&) noexcept;

    std::atomic<juce::uint16> lastId { 0 };   // 0 means "none": no note has it
    PerNote<OrvaEvent> heldNotes;
    std::array<OrvaEvent, 256> furtherHeldNotes;   // the same key again before its note-off
    size_t numFurtherHeldNotes = 0;

    struct HostNote
    {
        OrvaEvent noteOn;
        bool isReleased = false;
    };

    HostNote* findHostNote (juce::uint16 eventId) noexcept;

    mutable juce::SpinLock scriptNotesLock;       // held for a few instructions; guards what scripts ask for:
    std::vector<OrvaEvent> artificialNotes;
    std::array<HostNote, 512> hostNotes;
    PerNote<juce::uint16> lastArtificialIds {};
};

} // namespace orva
