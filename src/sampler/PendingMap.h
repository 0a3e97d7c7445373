#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** The sample map that a sampler was asked for last, as a saved state holds it, until it is loaded: whoever saves the sampler meanwhile
    neither waits for the disk nor gets the map before. Any thread. */
class PendingMap
{
public:
    /** The part of the state that follows from the map. Nobody changes the tree from now on. Returns a number for `finish`. */
    int set (const juce::ValueTree& newState)
    {
        const juce::ScopedLock sl (lock);
        state = newState;
        return ++number;
    }

    /** The map is there, unless another one was asked for since. */
    void finish (int numberOfRequest)
    {
        const juce::ScopedLock sl (lock);

        if (number == numberOfRequest)
            state = {};
    }

    /** Invalid while nothing is pending. */
    juce::ValueTree get() const
    {
        const juce::ScopedLock sl (lock);
        return state;
    }

private:
    juce::CriticalSection lock;
    juce::ValueTree state;
    int number = 0;
};

} // namespace orva
