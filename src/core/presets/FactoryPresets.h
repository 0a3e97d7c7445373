#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Writes the factory's user presets into a new folder: ".preset" files in folders as in the tree. A folder that exists stays
    as the user left it, and a failure leaves none behind, so that the next start tries again. */
juce::Result extractFactoryPresets (const juce::ValueTree& collection, const juce::File& newFolder);

} // namespace orva
