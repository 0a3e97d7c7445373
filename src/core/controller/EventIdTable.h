#pragma once

#include <array>
#include <atomic>
#include <memory>
#include "base/events/OrvaEventBuffer.h"

namespace orva
{

/** Gives each note an id, which its end has too, and remembers it for as long as it sounds. */
class EventIdTable
{
public:
    EventIdTable();

    /** Audio thread, for an event that comes from the host: calls add (event) for it, once it has its id, and before that for the ends of
        the keys that it releases. A note-off without a note is marked as ignored. */
    template <typename Function>
    void handOn (OrvaEvent event, Function&& add) noexcept
    {
        if (event.releasesAllKeys())
            releaseKeys (event, add);

        // Some drum pads never tell that a key comes up.
        if (event.isNoteOn() && numHeldKeys == heldKeys.size())
            releaseKey (0, event, add);

        if (event.isNoteOn())
            press (event);
        else if (event.isNoteOff())
            event.ignoreEvent (! release (event));

        add (event);

        if (event.isPedal())
            setPedal (event);
    }

    /** Audio thread: whether the instrument has heard that this pedal went down, and not yet that it came up. */
    bool isPedalDown (int channel, int controllerNumber) const noexcept;

    /** Audio thread: whether the key of this note hasn't come up yet. */
    bool isKeyDown (juce::uint16 eventId) const noexcept;

    /** Audio thread: how often this key is held, since songs may play a note once more before its end. */
    int countHeldKeys (int noteNumber, int channel) const noexcept;

    //==============================================================================
    // Any thread, since scripts play notes on all of theirs.

    /** For a note-on that a module or script makes: sets its id and remembers it. */
    void registerArtificialNoteOn (OrvaEvent&) noexcept;

    /** The note-on with this id, for whoever ends the note; empty when there was none. */
    OrvaEvent getNoteOn (juce::uint16 eventId) const noexcept;

    /** A script has held the end of a note back, and is to end it itself. */
    void keepNote (juce::uint16 eventId) noexcept;

    /** The id of the last note of this channel and key that a script has played or kept, or 0. */
    juce::uint16 getLastNoteOfScripts (int channel, int noteNumber) const noexcept;

    /** For each voice that plays the note: its id isn't given to another one meanwhile. */
    void addVoice (juce::uint16 eventId) noexcept       { notes[eventId].fetch_add (oneUser, std::memory_order_relaxed); }
    void removeVoice (juce::uint16 eventId) noexcept    { notes[eventId].fetch_sub (oneUser, std::memory_order_relaxed); }

private:
    static constexpr int numChannels = 16, numNotes = 128;

    // A note in one number: its key, its channel, whether the id was given, and to a script, and how many voices and keys need it.
    static constexpr juce::uint32 isGiven = 1 << 12, isOfScript = 1 << 13, oneUser = 1 << 16;

    juce::uint16 getNextId() noexcept;
    void remember (const OrvaEvent&, juce::uint32 owner) noexcept;
    void press (OrvaEvent&) noexcept;
    bool release (OrvaEvent&) noexcept;
    OrvaEvent takeHeldKey (size_t index) noexcept;
    void setPedal (const OrvaEvent&) noexcept;

    template <typename Function>
    void releaseKeys (const OrvaEvent& event, Function&& add) noexcept
    {
        for (size_t i = 0; i < numHeldKeys;)
        {
            if (! event.isAllNotesOff() && heldKeys[i].getChannel() != event.getChannel())
            {
                ++i;
                continue;
            }

            releaseKey (i, event, add);
        }
    }

    template <typename Function>
    void releaseKey (size_t index, const OrvaEvent& event, Function&& add) noexcept
    {
        auto noteOff = takeHeldKey (index);
        noteOff.setTimeStamp (event.getTimeStamp());
        add (noteOff);
    }

    std::atomic<juce::uint16> lastId { 0 };
    const std::unique_ptr<std::atomic<juce::uint32>[]> notes;       // by id
    std::array<std::array<std::atomic<juce::uint16>, numNotes>, numChannels> lastNotesOfScripts {};

    // The audio thread's
    std::array<OrvaEvent, 192> heldKeys;                            // their note-ons, the oldest first; all ends fit into one block
    size_t numHeldKeys = 0;
    std::array<std::array<bool, 2>, numChannels> pedals {};         // sustain and sostenuto
};

} // namespace orva
