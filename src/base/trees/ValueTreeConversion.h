#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Plain properties of the object become properties of the tree, objects become children named after their property,
    and arrays become empty children. Adds to what the tree holds. */
void convertDynamicObjectToValueTree (juce::ValueTree tree, const juce::var& object);

/** The other way; of several children with one type the last one stays. Adds to what the object holds. */
void convertValueTreeToDynamicObject (juce::var& object, const juce::ValueTree& tree);

/** The tree as a short text, for properties and the clipboard. */
juce::String compressValueTree (const juce::ValueTree&);

/** Gives an invalid tree for a text that isn't one. */
juce::ValueTree readCompressedValueTree (const juce::String&);

} // namespace orva
