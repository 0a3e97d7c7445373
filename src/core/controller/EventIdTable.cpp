#include "core/controller/EventIdTable.h"

namespace orva
{

static size_t toIndex (int channel) noexcept    { return (size_t) (channel - 1) & 15; }

EventIdTable::EventIdTable() : notes (std::make_unique<std::atomic<juce::uint32>[]> (0x10000)) {}

juce::uint16 EventIdTable::getNextId() noexcept
{
    constexpr int maxSoundingNotes = 4096;      // with more, two may get the same id

    for (int numTaken = 0;;)
    {
        const juce::uint16 id = ++lastId;

        if (id == 0 || id >= OrvaEvent::numNoteIds)
            continue;

        if (notes[id].load (std::memory_order_relaxed) < oneUser || ++numTaken == maxSoundingNotes)
            return id;
    }
}

void EventIdTable::remember (const OrvaEvent& noteOn, juce::uint32 owner) noexcept
{
    const auto note = (juce::uint32) (noteOn.getNoteNumber() & 127) | (juce::uint32) toIndex (noteOn.getChannel()) << 7;
    auto& place = notes[noteOn.getEventId()];
    place.fetch_and (~(oneUser - 1), std::memory_order_relaxed);
    place.fetch_or (note | isGiven | owner, std::memory_order_relaxed);
}

//==============================================================================
void EventIdTable::press (OrvaEvent& noteOn) noexcept
{
    noteOn.setEventId (getNextId());
    remember (noteOn, 0);
    addVoice (noteOn.getEventId());
    heldKeys[numHeldKeys++] = noteOn;
}

bool EventIdTable::release (OrvaEvent& noteOff) noexcept
{
    for (size_t i = 0; i < numHeldKeys; ++i)
    {
        if (heldKeys[i].getNoteNumber() == noteOff.getNoteNumber() && heldKeys[i].getChannel() == noteOff.getChannel())
        {
            const auto end = takeHeldKey (i);
            noteOff.setEventId (end.getEventId());
            noteOff.setTransposeAmount (end.getTransposeAmount());
            return true;
        }
    }

    return false;
}

/** Returns the note-off of the key. */
OrvaEvent EventIdTable::takeHeldKey (size_t index) noexcept
{
    auto noteOff = heldKeys[index];
    noteOff.setType (OrvaEvent::Type::NoteOff);
    noteOff.setVelocity (0);

    std::copy (heldKeys.begin() + (std::ptrdiff_t) index + 1, heldKeys.begin() + (std::ptrdiff_t) numHeldKeys, heldKeys.begin() + (std::ptrdiff_t) index);
    --numHeldKeys;
    removeVoice (noteOff.getEventId());
    return noteOff;
}

void EventIdTable::setPedal (const OrvaEvent& event) noexcept
{
    pedals[toIndex (event.getChannel())][event.isControllerOfType (66)] = event.isPedalDown();
}

bool EventIdTable::isPedalDown (int channel, int controllerNumber) const noexcept
{
    return (controllerNumber == 64 || controllerNumber == 66) && pedals[toIndex (channel)][controllerNumber == 66];
}

bool EventIdTable::isKeyDown (juce::uint16 eventId) const noexcept
{
    return std::any_of (heldKeys.begin(), heldKeys.begin() + (std::ptrdiff_t) numHeldKeys, [=] (auto& key) { return key.getEventId() == eventId; });
}

int EventIdTable::countHeldKeys (int noteNumber, int channel) const noexcept
{
    return (int) std::count_if (heldKeys.begin(), heldKeys.begin() + (std::ptrdiff_t) numHeldKeys,
                                [=] (auto& key) { return key.getNoteNumber() == noteNumber && key.getChannel() == channel; });
}

//==============================================================================
void EventIdTable::registerArtificialNoteOn (OrvaEvent& noteOn) noexcept
{
    noteOn.setEventId (getNextId());
    remember (noteOn, isOfScript);
    lastNotesOfScripts[toIndex (noteOn.getChannel())][(size_t) noteOn.getNoteNumber() & 127] = noteOn.getEventId();
}

OrvaEvent EventIdTable::getNoteOn (juce::uint16 eventId) const noexcept
{
    const auto note = notes[eventId].load (std::memory_order_relaxed);

    if ((note & isGiven) == 0)
        return {};

    OrvaEvent noteOn (OrvaEvent::Type::NoteOn, (int) (note & 127), 0, (int) (note >> 7 & 15) + 1);
    noteOn.setEventId (eventId);
    noteOn.setArtificial ((note & isOfScript) != 0);
    return noteOn;
}

void EventIdTable::keepNote (juce::uint16 eventId) noexcept
{
    const auto note = notes[eventId].load (std::memory_order_relaxed);
    lastNotesOfScripts[note >> 7 & 15][note & 127] = eventId;
}

juce::uint16 EventIdTable::getLastNoteOfScripts (int channel, int noteNumber) const noexcept
{
    return lastNotesOfScripts[toIndex (channel)][(size_t) noteNumber & 127];
}

} // namespace orva
