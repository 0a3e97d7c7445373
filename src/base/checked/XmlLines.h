#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva::checked
{

/** Reads XML that people write, whose mistakes are told with their line. A failure names the line, too. */
juce::Result readXmlWithLines (const juce::String& text, juce::ValueTree& result);

/** Where an element of such a tree begins, or where one of its attributes stands. */
int getLine (const juce::ValueTree& element, const juce::Identifier& attribute = {});

/** The names of its attributes. */
juce::StringArray getAttributeNames (const juce::ValueTree& element);

/** For who has told all mistakes. */
void removeLines (juce::ValueTree);

} // namespace orva::checked
