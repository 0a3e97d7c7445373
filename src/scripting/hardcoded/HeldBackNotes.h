#pragma once

#include <array>
#include "base/events/OrvaEvent.h"

namespace orva
{

/** The notes that a module keeps from those behind it. It keeps their ends as well, and no others: what a control says by then would
    let notes hang. */
class HeldBackNotes
{
public:
    void noteOn (const OrvaEvent& e, bool isHeldBack) noexcept
    {
        auto& channels = channelsOf (e);
        channels = isHeldBack ? channels | bitOf (e) : channels & ~bitOf (e);
    }

    /** True when the note-on was held back. */
    bool noteOff (const OrvaEvent& e) noexcept
    {
        auto& channels = channelsOf (e);
        const auto wasHeldBack = (channels & bitOf (e)) != 0;
        channels &= ~bitOf (e);
        return wasHeldBack;
    }

private:
    juce::uint32& channelsOf (const OrvaEvent& e) noexcept          { return notes[static_cast<size_t> (e.getNoteNumber() & 127)]; }
    static juce::uint32 bitOf (const OrvaEvent& e) noexcept         { return 1u << (e.getChannel() & 31); }

    std::array<juce::uint32, 128> notes {};
};

} // namespace orva
