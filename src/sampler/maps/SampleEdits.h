#pragma once

#include <juce_data_structures/juce_data_structures.h>

/** What somebody has edited in a sample map of the instrument, as projects keep it. Samples are known by their files: the next version of the
    instrument may have more of them, and at other places. */
namespace orva::SampleEdits
{

/** The samples that were changed, added and removed. A whole map that was saved with other audio doesn't say what was edited: samples that it lacks are
    new, and where samples have come or gone the keys are divided as the original says. */
juce::ValueTree find (const juce::ValueTree& original, const juce::ValueTree& edited, bool isOfOtherVersion = false);

/** A copy of the map with these edits, but for those of samples that it doesn't have. */
juce::ValueTree apply (const juce::ValueTree& original, const juce::ValueTree& edits);

} // namespace orva::SampleEdits
