#pragma once

#include <juce_core/juce_core.h>

namespace orva::markdownFiles
{

/** The file or folder that a link's path means, such as "guide/set-up" for "Guide/02 Set up.md". The extension ".md" may be left
    out. Gives no file (`juce::File()`) when there is none or the path would leave the root. */
juce::File find (const juce::File& root, const juce::String& path);

/** A file that may not exist yet. No file when the path would leave the root. */
juce::File getBelow (const juce::File& root, const juce::String& path);

} // namespace orva::markdownFiles
