#pragma once

#include "base/events/OrvaEvent.h"

namespace orva
{

/** Up to 256 events of one audio block in the order of their time stamps. Never allocates; a full buffer drops what is
    added. */
class OrvaEventBuffer
{
public:
    static constexpr int capacity = 256;

    /** Modulation runs at one value for 8 samples, and events act only there. */
    static constexpr int rasterSize = 8;

    /** Inserts the event behind all that have the same time stamp, and not before the given place. Returns false if the buffer is full. */
    bool addEvent (const OrvaEvent&, int firstPlace = 0) noexcept;

    void clear() noexcept;
    void copyFrom (const OrvaEventBuffer& other) noexcept;

    int getNumUsed() const noexcept             { return numUsed; }
    bool isEmpty() const noexcept               { return numUsed == 0; }
    bool isFull() const noexcept                { return numUsed == capacity; }

    OrvaEvent* begin() noexcept                 { return events; }
    OrvaEvent* end() noexcept                   { return events + numUsed; }
    const OrvaEvent* begin() const noexcept     { return events; }
    const OrvaEvent* end() const noexcept       { return events + numUsed; }

    OrvaEvent& operator[] (int index) noexcept             { jassert (juce::isPositiveAndBelow (index, numUsed)); return events[index]; }
    const OrvaEvent& operator[] (int index) const noexcept { jassert (juce::isPositiveAndBelow (index, numUsed)); return events[index]; }

    /** Restores the order after time stamps were changed in place. Events with equal time stamps keep theirs. */
    void sortTimeStamps() noexcept;

    /** Moves every event before, or from, the given time stamp into another buffer. Needs a sorted buffer. */
    void moveEventsBelow (int timeStamp, OrvaEventBuffer& target) noexcept;
    void moveEventsFrom (int timeStamp, OrvaEventBuffer& target) noexcept;

    /** Adds to every time stamp, and limits the result at 0. */
    void addToTimeStamps (int samples) noexcept;

    /** Moves the time stamps to the nearest multiple of 8 that lies inside the block. */
    void alignEventsToRaster (int numSamplesInBlock) noexcept;

private:
    /** The index of the first event that isn't before the time stamp. */
    int findFirstFrom (int timeStamp) const noexcept;
    void moveRange (int start, int end, OrvaEventBuffer& target) noexcept;

    OrvaEvent events[capacity];
    int numUsed = 0;
};

} // namespace orva
