#pragma once

#include "base/events/OrvaEvent.h"

namespace scriptnode
{

/** The note that a voice, or a key in a graph without voices, plays: a program that takes over while it sounds has to be told. */
struct PlayedNote
{
    /** A voice sounds on after its note-off, maybe for as long as a pedal is down. Without voices nobody knows, and the note is over. */
    void follow (const orva::OrvaEvent& event, bool isOfVoice) noexcept
    {
        if (event.isNoteOn())
            *this = { event, {} };
        else if (event.releasesAllKeys())
            *this = {};
        else if (event.isNoteOff() && event.getEventId() == noteOn.getEventId())
            *this = { isOfVoice ? noteOn : orva::OrvaEvent(), isOfVoice ? event : orva::OrvaEvent() };
    }

    /** Calls function (event) for the events that lead to the present state of the note. */
    template <typename Function>
    void repeat (Function&& function) const
    {
        if (noteOn.isNoteOn())
            function (noteOn);

        if (noteOff.isNoteOff())
            function (noteOff);
    }

    orva::OrvaEvent noteOn, noteOff;
};

} // namespace scriptnode
