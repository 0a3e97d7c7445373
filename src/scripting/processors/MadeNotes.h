#pragma once

#include <array>
#include <juce_core/juce_core.h>

namespace orva
{

/** The notes that a script has made of others, such as an echo of a key's note. The end of that note ends them, one after the other.

    Or, for notes that a script ends by their keys, the source is the key.

    MidiProcessorChain knows them as well (HeardEvents, `owed`), but only on the audio thread. Scripts also make notes on others. */
class MadeNotes
{
public:
    void add (juce::uint16 sourceId, juce::uint16 madeId) noexcept
    {
        if (sourceId == 0)
            return;

        const juce::SpinLock::ScopedLockType sl (lock);

        if (numNotes == notes.size())
            removeFrom (0);

        notes[numNotes++] = { sourceId, madeId };
    }

    /** The oldest note that was made of the other one, and is forgotten now; 0 when there is none. */
    juce::uint16 take (juce::uint16 sourceId) noexcept
    {
        const juce::SpinLock::ScopedLockType sl (lock);

        for (size_t i = 0; i < numNotes; ++i)
            if (notes[i].source == sourceId)
                return removeFrom (i);

        return 0;
    }

    /** The same for the newest one. */
    juce::uint16 takeLast (juce::uint16 sourceId) noexcept
    {
        const juce::SpinLock::ScopedLockType sl (lock);

        for (auto i = numNotes; i-- > 0;)
            if (notes[i].source == sourceId)
                return removeFrom (i);

        return 0;
    }

    void forget (juce::uint16 madeId) noexcept
    {
        const juce::SpinLock::ScopedLockType sl (lock);

        for (auto i = numNotes; i-- > 0;)
            if (notes[i].made == madeId)
                removeFrom (i);
    }

private:
    struct Note
    {
        juce::uint16 source = 0, made = 0;
    };

    juce::uint16 removeFrom (size_t index) noexcept
    {
        const auto made = notes[index].made;
        std::copy (notes.begin() + (std::ptrdiff_t) index + 1, notes.begin() + (std::ptrdiff_t) numNotes, notes.begin() + (std::ptrdiff_t) index);
        --numNotes;
        return made;
    }

    juce::SpinLock lock;        // held for a few instructions: scripts run on several threads
    std::array<Note, 512> notes;
    size_t numNotes = 0;
};

} // namespace orva
