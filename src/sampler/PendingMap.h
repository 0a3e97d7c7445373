#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** The sample map that a sampler was asked for last, as a saved state holds it, until it is loaded: whoever saves the sampler meanwhile
    neither waits for the disk nor gets the map before. Any thread. */
class PendingMap
{
public:
    struct Missing
    {
        juce::ValueTree state;      // invalid when none is missing
        int numEdits = 0;           // that the map in its place had then
    };

    /** The part of the state that follows from the map. Nobody changes the tree from now on. Returns a number for `finish`. */
    int set (const juce::ValueTree& newState)
    {
        const juce::ScopedLock sl (lock);
        state = newState;
        return ++number;
    }

    /** Call this when the map is loaded, or wasn't found. It does nothing if another one was asked for since. */
    void finish (int numberOfRequest)                               { finish (numberOfRequest, {}); }
    void finish (int numberOfRequest, const Missing& newMissing)
    {
        const juce::ScopedLock sl (lock);

        if (number != numberOfRequest)
            return;

        state = {};
        missing = newMissing;
    }

    /** Invalid while nothing is pending. */
    juce::ValueTree get() const
    {
        const juce::ScopedLock sl (lock);
        return state;
    }

    Missing getMissing() const
    {
        const juce::ScopedLock sl (lock);
        return missing;
    }

private:
    juce::CriticalSection lock;
    juce::ValueTree state;
    Missing missing;
    int number = 0;
};

} // namespace orva
