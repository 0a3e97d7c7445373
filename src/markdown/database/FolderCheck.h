#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** The faults that keep pages and pictures of a folder out of its documentation: faults in their text, and files with the same link. A line for each. */
juce::StringArray findFaultsInPages (const juce::File& root);

} // namespace orva
