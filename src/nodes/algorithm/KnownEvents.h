#pragma once

#include <algorithm>
#include <vector>
#include "base/events/OrvaEvent.h"

namespace scriptnode
{

/** What a voice, or a graph without voices, has heard and still counts: where the wheel, the pressure and all controllers are, and which notes it plays. A
    program that begins anew has to be told. */
class KnownEvents
{
public:
    explicit KnownEvents (bool isForVoice) : isOfVoice (isForVoice), notes (isForVoice ? 2 : 128) {}

    void follow (const orva::OrvaEvent& event) noexcept
    {
        if (event.isController() && event.getControllerNumber() < numControllers)
            positions[static_cast<size_t> (event.getControllerNumber())] = { static_cast<uint8_t> (event.getChannel()), static_cast<uint8_t> (event.getControllerValue()) };
        else if (event.isPitchBend())
            wheel = event;
        else if (event.isAftertouch())
            pressure = event;
        else if (event.releasesAllKeys())
            forgetNotes();
        else if (event.isNoteOn())
            addNoteOn (event);
        else if (event.isNoteOff())
            addNoteOff (event);
    }

    void forgetNotes() noexcept     { numNotes = 0; }

    /** Calls function (event) for the events that lead to the present state. A pedal holds what ends after it. */
    template <typename Function>
    void repeat (Function&& function) const
    {
        for (size_t i = 0; i < positions.size(); ++i)
            if (const auto [channel, value] = positions[i]; channel > 0)
                function (orva::OrvaEvent (orva::OrvaEvent::Type::Controller, static_cast<int> (i), value, channel));

        for (const auto& event : { wheel, pressure })
            if (! event.isEmpty())
                function (event);

        std::for_each_n (notes.begin(), numNotes, function);
    }

private:
    struct Position { uint8_t channel = 0, value = 0; };

    void addNoteOn (const orva::OrvaEvent& event) noexcept
    {
        if (isOfVoice)
            forgetNotes();

        if (numNotes < static_cast<int> (notes.size()))
            notes[static_cast<size_t> (numNotes++)] = event;
    }

    /** A voice sounds on after its note-off, maybe for as long as a pedal is down. Without voices nobody knows, and the note is over. */
    void addNoteOff (const orva::OrvaEvent& event) noexcept
    {
        const auto end = notes.begin() + numNotes;
        const auto noteOn = std::find_if (notes.begin(), end, [&] (auto& e)
        {
            return e.getEventId() == event.getEventId() && (e.getEventId() != 0 || e.getNoteNumber() == event.getNoteNumber());
        });

        if (noteOn == end)
            return;

        if (! isOfVoice)
            numNotes = static_cast<int> (std::copy (noteOn + 1, end, noteOn) - notes.begin());
        else if (numNotes == 1)
            notes[static_cast<size_t> (numNotes++)] = event;
    }

    static constexpr int numControllers = 120;      // the others have no position: they end all notes, and so on
    std::array<Position, numControllers> positions {};
    orva::OrvaEvent wheel, pressure;

    bool isOfVoice;
    std::vector<orva::OrvaEvent> notes;     // in their order
    int numNotes = 0;
};

} // namespace scriptnode
