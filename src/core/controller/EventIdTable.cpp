#include "core/controller/EventIdTable.h"

namespace orva
{

static constexpr size_t numRememberedNotes = 16384;

static size_t toHostChannelIndex (int channel) noexcept
{
    return (size_t) juce::jlimit (1, 16, channel) - 1;
}

EventIdTable::EventIdTable() : artificialNotes (numRememberedNotes) {}

juce::uint16 EventIdTable::getNextId() noexcept
{
    const juce::uint16 id = ++lastId;
    return id != 0 ? id : ++lastId;
}

//==============================================================================
void EventIdTable::assignIds (OrvaEventBuffer& events) noexcept
{
    for (auto& event : events)
    {
        if (event.isAllNotesOff())
        {
            heldNotes = {};
            numFurtherHeldNotes = 0;
        }
        else if (event.isNoteOn())
        {
            noteOn (event);
        }
        else if (event.isNoteOff())
        {
            noteOff (event);
        }
    }
}

void EventIdTable::noteOn (OrvaEvent& event) noexcept
{
    event.setEventId (getNextId());

    {
        const juce::SpinLock::ScopedLockType lock (scriptNotesLock);
        hostNotes[event.getEventId() % hostNotes.size()] = { event, false };
    }

    auto& held = heldNotes[toHostChannelIndex (event.getChannel())][(size_t) event.getNoteNumber() % numNotes];

    if (held.isEmpty())
        held = event;
    else if (numFurtherHeldNotes < furtherHeldNotes.size())
        furtherHeldNotes[numFurtherHeldNotes++] = event;
}

void EventIdTable::noteOff (OrvaEvent& event) noexcept
{
    const auto endNote = [&] (const OrvaEvent& noteOn)
    {
        event.setEventId (noteOn.getEventId());
        event.setTransposeAmount (noteOn.getTransposeAmount());

        const juce::SpinLock::ScopedLockType lock (scriptNotesLock);

        if (auto* note = findHostNote (noteOn.getEventId()))
            note->isReleased = true;
    };

    auto& held = heldNotes[toHostChannelIndex (event.getChannel())][(size_t) event.getNoteNumber() % numNotes];

    if (! held.isEmpty())
    {
        endNote (held);
        held = {};
        return;
    }

    for (size_t i = 0; i < numFurtherHeldNotes; ++i)
    {
        auto& further = furtherHeldNotes[i];

        if (further.getChannel() == event.getChannel() && further.getNoteNumber() == event.getNoteNumber())
        {
            endNote (further);
            further = furtherHeldNotes[--numFurtherHeldNotes];
            return;
        }
    }

    event.ignoreEvent (true);
}

//==============================================================================
void EventIdTable::registerArtificialNoteOn (OrvaEvent& event) noexcept
{
    event.setEventId (getNextId());

    const juce::SpinLock::ScopedLockType lock (scriptNotesLock);
    artificialNotes[event.getEventId() % numRememberedNotes] = event;
    lastArtificialIds[(size_t) event.getChannel() % numChannels][(size_t) event.getNoteNumber() % numNotes] = event.getEventId();
}

juce::uint16 EventIdTable::getLastArtificialNoteOnId (int channel, int noteNumber) const noexcept
{
    const juce::SpinLock::ScopedLockType lock (scriptNotesLock);
    return lastArtificialIds[(size_t) channel % numChannels][(size_t) noteNumber % numNotes];
}

OrvaEvent EventIdTable::takeArtificialNoteOn (juce::uint16 eventId) noexcept
{
    const juce::SpinLock::ScopedLockType lock (scriptNotesLock);
    auto& event = artificialNotes[eventId % numRememberedNotes];
    return event.getEventId() == eventId ? std::exchange (event, {}) : OrvaEvent();
}

//==============================================================================
EventIdTable::HostNote* EventIdTable::findHostNote (juce::uint16 eventId) noexcept
{
    auto& note = hostNotes[eventId % hostNotes.size()];
    return eventId != 0 && note.noteOn.getEventId() == eventId ? &note : nullptr;
}

OrvaEvent EventIdTable::takeHostNoteOn (juce::uint16 eventId) noexcept
{
    const juce::SpinLock::ScopedLockType lock (scriptNotesLock);
    auto* note = findHostNote (eventId);
    return note != nullptr ? std::exchange (*note, {}).noteOn : OrvaEvent();
}

OrvaEvent EventIdTable::takeReleasedHostNote (int channel, int noteNumber) noexcept
{
    const juce::SpinLock::ScopedLockType lock (scriptNotesLock);

    for (auto& note : hostNotes)
        if (note.isReleased && note.noteOn.getNoteNumber() == noteNumber && note.noteOn.getChannel() == channel)
            return std::exchange (note, {}).noteOn;

    return {};
}

} // namespace orva
