#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Something whose state is kept in a value tree. */
class RestorableObject
{
public:
    virtual ~RestorableObject() = default;

    virtual juce::ValueTree exportAsValueTree() const = 0;
    virtual void restoreFromValueTree (const juce::ValueTree&) = 0;
};

} // namespace orva
