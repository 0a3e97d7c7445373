#pragma once

#include "base/events/OrvaEventBuffer.h"

#include <vector>

namespace orva
{

/** The events that scripts have planned for later blocks, in the order of their times, which count from the start of the present
    block. Audio thread; never allocates.

    The end of a note always finds room: other events are refused when the queue is half full. */
class FutureEventQueue
{
public:
    static constexpr int capacity = 2048;

    FutureEventQueue()                          { events.reserve (capacity); }

    /** True when not even the end of a note finds room. */
    bool isFull() const noexcept                { return (int) events.size() >= capacity; }

    /** A note-off takes the place of the note-on with its id that was to come later. */
    void add (const OrvaEvent&) noexcept;

    /** False when there is no note-off with that id. */
    bool moveNoteOff (juce::uint16 eventId, int newTime) noexcept;

    /** A copy of the first event that is due within the block and fits; an empty one if there is none. */
    template <typename Function>
    OrvaEvent findDue (int numSamples, Function&& fits) const noexcept
    {
        for (const auto& event : events)
            if (event.getTimeStamp() < numSamples && fits (event))
                return event;

        return {};
    }

    /** When the note with this id begins, or ends; -1 when that isn't to come. */
    int findNoteOn (juce::uint16 eventId) const noexcept;
    int findNoteOff (juce::uint16 eventId) const noexcept;

    /** Only the ends of notes that have begun stay, and what is no note. */
    void removeNotes() noexcept;

    /** Puts what is due into the block's buffer, takes what is too late for it, and goes on to the next block. What finds no room
        in the buffer begins that one. */
    void exchangeWith (OrvaEventBuffer&, int numSamples) noexcept;

private:
    void insert (const OrvaEvent&) noexcept;
    void takeLateEvents (OrvaEventBuffer&, int numSamples) noexcept;

    std::vector<OrvaEvent> events;
};

} // namespace orva
