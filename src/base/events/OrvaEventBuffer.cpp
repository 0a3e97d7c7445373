#include "base/events/OrvaEventBuffer.h"

namespace orva
{

bool OrvaEventBuffer::addEvent (const OrvaEvent& event, int firstPlace) noexcept
{
    if (isFull())
        return false;

    const auto added = event; // it may be one of ours
    auto* place = end();

    for (; place > events + firstPlace && place[-1].getTimeStamp() > added.getTimeStamp(); --place)
        *place = place[-1];

    *place = added;
    ++numUsed;
    return true;
}

void OrvaEventBuffer::clear() noexcept
{
    std::fill (begin(), end(), OrvaEvent());
    numUsed = 0;
}

void OrvaEventBuffer::copyFrom (const OrvaEventBuffer& other) noexcept
{
    std::copy (other.begin(), other.end(), events);
    std::fill (events + other.numUsed, juce::jmax (end(), events + other.numUsed), OrvaEvent());
    numUsed = other.numUsed;
}

void OrvaEventBuffer::sortTimeStamps() noexcept
{
    // Insertion sort: stable, in place, and fast on events that are nearly always in order.
    const auto total = numUsed;

    for (numUsed = 0; numUsed < total;)
        addEvent (events[numUsed]);
}

int OrvaEventBuffer::findFirstFrom (int timeStamp) const noexcept
{
    const auto first = std::partition_point (begin(), end(), [timeStamp] (const OrvaEvent& e) { return e.getTimeStamp() < timeStamp; });
    return (int) (first - begin());
}

void OrvaEventBuffer::moveRange (int start, int endIndex, OrvaEventBuffer& target) noexcept
{
    jassert (&target != this);

    for (int i = start; i < endIndex; ++i)
        target.addEvent (events[i]);

    std::fill (std::copy (events + endIndex, end(), events + start), end(), OrvaEvent());
    numUsed -= endIndex - start;
}

void OrvaEventBuffer::moveEventsBelow (int timeStamp, OrvaEventBuffer& target) noexcept
{
    moveRange (0, findFirstFrom (timeStamp), target);
}

void OrvaEventBuffer::moveEventsFrom (int timeStamp, OrvaEventBuffer& target) noexcept
{
    moveRange (findFirstFrom (timeStamp), numUsed, target);
}

void OrvaEventBuffer::addToTimeStamps (int samples) noexcept
{
    for (auto& event : *this)
        event.addToTimeStamp (samples);
}

void OrvaEventBuffer::alignEventsToRaster (int numSamplesInBlock) noexcept
{
    for (auto& event : *this)
    {
        const auto remainder = event.getTimeStamp() % rasterSize;
        auto aligned = event.getTimeStamp() - remainder + (remainder > rasterSize / 2 ? rasterSize : 0);

        if (aligned >= numSamplesInBlock)
            aligned -= rasterSize;

        event.setTimeStamp (aligned);
    }
}

} // namespace orva
