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

    const juce::SpinLock::ScopedLockType lock (artificialNotesLock);
    artificialNotes[event.getEventId() % numRememberedNotes] = event;
    lastArtificialIds[(size_t) event.getChannel() % numChannels][(size_t) event.getNoteNumber() % numNotes] = event.getEventId();
}

juce::uint16 EventIdTable::getLastArtificialNoteOnId (int channel, int noteNumber) const noexcept
{
    const juce::SpinLock::ScopedLockType lock (artificialNotesLock);
    return lastArtificialIds[(size_t) channel % numChannels][(size_t) noteNumber % numNotes];
}

OrvaEvent EventIdTable::getArtificialNoteOn (juce::uint16 eventId) const noexcept
{
    const juce::SpinLock::ScopedLockType lock (artificialNotesLock);
    const auto& event = artificialNotes[eventId % numRememberedNotes];
    return event.getEventId() == eventId ? event : OrvaEvent();
}

OrvaEvent EventIdTable::takeArtificialNoteOn (juce::uint16 eventId) noexcept
{
    const juce::SpinLock::ScopedLockType lock (artificialNotesLock);
    auto& event = artificialNotes[eventId % numRememberedNotes];
    return event.getEventId() == eventId ? std::exchange (event, {}) : OrvaEvent();
}

} // namespace orva
