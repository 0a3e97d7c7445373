#include "core/midi/FutureEventQueue.h"

namespace orva
{

void FutureEventQueue::add (const OrvaEvent& event) noexcept
{
    if (event.isNoteOff())
        for (auto& future : events)
            if (future.isNoteOn() && future.getEventId() == event.getEventId() && future.getTimeStamp() > event.getTimeStamp())
                future.ignoreEvent (true);

    insert (event);
}

void FutureEventQueue::insert (const OrvaEvent& event) noexcept
{
    if ((int) events.size() >= (event.isNoteOff() ? capacity : capacity / 2))
        return;

    events.insert (std::upper_bound (events.begin(), events.end(), event, [] (const OrvaEvent& a, const OrvaEvent& b) { return a.getTimeStamp() < b.getTimeStamp(); }), event);
}

bool FutureEventQueue::moveNoteOff (juce::uint16 eventId, int newTime) noexcept
{
    const auto found = std::find_if (events.begin(), events.end(), [=] (const OrvaEvent& e) { return e.isNoteOff() && e.getEventId() == eventId; });

    if (found == events.end())
        return false;

    auto noteOff = *found;
    noteOff.setTimeStamp (newTime);
    events.erase (found);
    add (noteOff);
    return true;
}

int FutureEventQueue::findNoteOn (juce::uint16 eventId) const noexcept
{
    const auto found = std::find_if (events.begin(), events.end(), [=] (const OrvaEvent& e) { return e.isNoteOn() && ! e.isIgnored() && e.getEventId() == eventId; });
    return found != events.end() ? found->getTimeStamp() : -1;
}

int FutureEventQueue::findNoteOff (juce::uint16 eventId) const noexcept
{
    const auto found = std::find_if (events.begin(), events.end(), [=] (const OrvaEvent& e) { return e.isNoteOff() && e.getEventId() == eventId; });
    return found != events.end() ? found->getTimeStamp() : -1;
}

void FutureEventQueue::removeNotes() noexcept
{
    std::erase_if (events, [] (const OrvaEvent& e) { return e.isNoteOn(); });
}

void FutureEventQueue::exchangeWith (OrvaEventBuffer& buffer, int numSamples) noexcept
{
    const auto hasLateEvents = ! buffer.isEmpty() && buffer.end()[-1].getTimeStamp() >= numSamples;

    if (events.empty() && ! hasLateEvents)
        return;

    if (hasLateEvents)
        takeLateEvents (buffer, numSamples);

    auto next = events.begin();

    // Events nearest to the block's end begin the next block: so a song doesn't depend on where a host cuts its blocks.
    constexpr auto raster = OrvaEventBuffer::rasterSize;

    while (next != events.end() && next->getTimeStamp() <= numSamples - raster / 2 && buffer.addEvent (*next))
        ++next;

    events.erase (events.begin(), next);

    for (auto& event : events)
        event.addToTimeStamp (-numSamples);
}

void FutureEventQueue::takeLateEvents (OrvaEventBuffer& buffer, int numSamples) noexcept
{
    OrvaEventBuffer late;
    buffer.moveEventsFrom (numSamples, late);

    for (const auto& event : late)
        insert (event);
}

} // namespace orva
