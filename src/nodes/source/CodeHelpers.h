#pragma once

#include <juce_core/juce_core.h>

namespace scriptnode::CodeHelpers
{

/** A number as source text and labels show it, with six digits: "3.0", "0.25", "0.333333". */
juce::String formatDouble (double value);

/** The same, but whole numbers stay without a point: "3". */
juce::String formatShortest (double value);

/** A node's name as one in source text: "Low Cut" becomes "Low_Cut". */
juce::String makeIdentifier (const juce::String& nodeId);

/** Writes the source text of a node into a file of its id, and names the file in the folder's "includes.cpp". The namespace is that of
    the folder's nodes: "custom" or "project". */
juce::Result writeNodeClassFile (const juce::String& nodeId, const juce::String& classText, const juce::File& folder, const juce::String& nameSpace);

/** Lets "includes.cpp" include all other source files of the folder. Returns the line that includes it, or nothing without a folder. */
juce::String writeIncludeFile (const juce::File& folder);

} // namespace scriptnode::CodeHelpers
