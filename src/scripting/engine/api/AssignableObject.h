#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** A scripting object that scripts index with []. The key is a literal or a constant and is resolved once per place. */
class AssignableObject
{
public:
    virtual ~AssignableObject() = default;

    /** The index of a key, for instance of a property's name, or -1. */
    virtual int indexForKey (const juce::var& key) const = 0;

    virtual juce::var readAtIndex (int index) const = 0;
    virtual void writeAtIndex (int index, const juce::var& newValue) = 0;
};

} // namespace orva
