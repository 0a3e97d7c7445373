#pragma once

#include <algorithm>
#include <vector>
#include "base/events/OrvaEvent.h"

namespace scriptnode
{

/** The notes that a voice, or a graph without voices, plays: a program that takes over while they sound has to be told. */
class PlayedNotes
{
public:
    explicit PlayedNotes (bool isForVoice) : isOfVoice (isForVoice), events (isForVoice ? 2 : 128) {}

    /** A voice sounds on after its note-off, maybe for as long as a pedal is down. Without voices nobody knows, and the note is over. */
    void follow (const orva::OrvaEvent& event) noexcept
    {
        if (event.releasesAllKeys() || (isOfVoice && event.isNoteOn()))
            clear();

        if (event.isNoteOff())
        {
            const auto end = events.begin() + numEvents;
            const auto noteOn = std::find_if (events.begin(), end, [&] (auto& e)
            {
                return e.getEventId() == event.getEventId() && (e.getEventId() != 0 || e.getNoteNumber() == event.getNoteNumber());
            });

            if (noteOn == end)
                return;

            if (! isOfVoice)
            {
                std::copy (noteOn + 1, end, noteOn);
                --numEvents;
                return;
            }
        }

        if (event.isNoteOnOrOff() && numEvents < static_cast<int> (events.size()))
            events[static_cast<size_t> (numEvents++)] = event;
    }

    /** Calls function (event) for the events that lead to the present state of the notes, in their order. */
    template <typename Function>
    void repeat (Function&& function) const
    {
        std::for_each_n (events.begin(), numEvents, function);
    }

    void clear() noexcept       { numEvents = 0; }

private:
    bool isOfVoice;
    std::vector<orva::OrvaEvent> events;
    int numEvents = 0;
};

} // namespace scriptnode
