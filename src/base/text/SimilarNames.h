#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** The name that somebody may have meant, or nothing. */
juce::String findSimilarName (const juce::String& name, const juce::StringArray& names);

/** The end of a message about a name that doesn't exist: `. Is it "Gain"?`, or nothing. */
juce::String suggestSimilarName (const juce::String& name, const juce::StringArray& names);

/** The same, or else what there is: `, but Attack, Release`. */
juce::String suggestName (const juce::String& name, const juce::StringArray& names);

} // namespace orva
