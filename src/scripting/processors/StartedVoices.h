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

    /** Whether a voice plays the note that ends. */
    bool haveNoteOf (const OrvaEvent& noteOff) const noexcept
    {
        for (size_t i = 0; i < noteOns.size() && started.any(); ++i)
            if (started[i] && noteOns[i].getEventId() == noteOff.getEventId())
                return true;

        return false;
    }

private:
    std::array<OrvaEvent, 256> noteOns;
    std::bitset<256> started;
};

} // namespace orva
