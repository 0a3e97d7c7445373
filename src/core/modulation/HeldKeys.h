#pragma once

#include <algorithm>
#include <array>
#include <bitset>
#include "base/events/OrvaEvent.h"
#include "base/threads/Relaxed.h"

namespace orva
{

/** The keys that a modulator has heard go down. One that is released counts only if it was among them: scripts may delay the end of a
    note until after a restart, when other notes are played. Unlike HeardEvents, it may be cleared by any thread. */
class HeldKeys
{
public:
    void handleEvent (const OrvaEvent& event) noexcept
    {
        if (event.isNoteOn())
            add ({ event.getEventId(), event.getNoteNumber() });
        else if (event.isNoteOff())
            release (event);
        else if (event.releasesAllKeys())
            clear();
    }

    int count() const noexcept      { return numKeys; }

    /** Each key once: a song may play one again before its end. */
    std::bitset<128> getNumbers() const noexcept
    {
        std::bitset<128> numbers;
        std::for_each (keys.begin(), keys.begin() + numKeys, [&] (auto& key) { numbers.set (static_cast<size_t> (key.noteNumber & 127)); });
        return numbers;
    }

    void clear() noexcept           { numKeys = 0; }

private:
    struct Key
    {
        int eventId, noteNumber;
    };

    void add (const Key& key) noexcept
    {
        const int num = numKeys;

        if (num < static_cast<int> (keys.size()))
        {
            keys[static_cast<size_t> (num)] = key;
            numKeys = num + 1;
        }
    }

    void release (const OrvaEvent& event) noexcept
    {
        const int num = numKeys;
        const auto end = keys.begin() + num;
        const auto found = std::find_if (keys.begin(), end, [&] (auto& key)
        {
            return key.eventId == event.getEventId() && (key.eventId != 0 || key.noteNumber == event.getNoteNumber());
        });

        if (found != end)
        {
            *found = *(end - 1);
            numKeys = num - 1;
        }
    }

    std::array<Key, 256> keys {};
    Relaxed<int> numKeys { 0 };
};

} // namespace orva
