#pragma once

#include <array>
#include <bitset>
#include "base/events/OrvaEvent.h"

namespace orva
{

/** Remembers which note-on has started each voice. For the audio thread. */
class StartedVoices
{
public:
    void start (int voiceIndex, const OrvaEvent& noteOn) noexcept
    {
        started.set (static_cast<size_t> (voiceIndex));
        noteOns[static_cast<size_t> (voiceIndex)] = noteOn;
    }

    void end (int voiceIndex) noexcept                          { started.reset (static_cast<size_t> (voiceIndex)); }
    bool contains (int voiceIndex) const noexcept               { return started[static_cast<size_t> (voiceIndex)]; }
    const OrvaEvent& getNoteOn (int voiceIndex) const noexcept  { return noteOns[static_cast<size_t> (voiceIndex)]; }

private:
    std::array<OrvaEvent, 256> noteOns;
    std::bitset<256> started;
};

} // namespace orva
