#pragma once

#include <array>
#include <vector>
#include "base/events/OrvaEventBuffer.h"

namespace orva
{

/** Gives each note-on its own id, and each note-off the id of the note that it ends. Audio thread only. */
class EventIdTable
{
public:
    EventIdTable();

    /** For the notes that come from the host. A note-off without a note is marked as ignored. */
    void assignIds (OrvaEventBuffer&) noexcept;

    /** For a note-on that a module or script makes: sets its id and remembers it. */
    void registerArtificialNoteOn (OrvaEvent&) noexcept;

    /** The id of the last artificial note-on of this channel and note, or 0. */
    juce::uint16 getLastArtificialNoteOnId (int channel, int noteNumber) const noexcept;

    /** The artificial note-on with this id, or an empty event when it was too long ago. */
    OrvaEvent getArtificialNoteOn (juce::uint16 eventId) const noexcept;

private:
    static constexpr int numChannels = 16, numNotes = 128;

    template <typename Type>
    using PerNote = std::array<std::array<Type, numNotes>, numChannels>;

    juce::uint16 getNextId() noexcept;
    void noteOn (OrvaEvent&) noexcept;
    void noteOff (OrvaEvent&) noexcept;

    juce::uint16 lastId = 0;   // never 0 once in use: that means "none"
    PerNote<OrvaEvent> heldNotes;
    std::array<OrvaEvent, 256> furtherHeldNotes;   // the same key again before its note-off
    size_t numFurtherHeldNotes = 0;

    std::vector<OrvaEvent> artificialNotes;
    PerNote<juce::uint16> lastArtificialIds {};
};

} // namespace orva
