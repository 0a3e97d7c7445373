#pragma once

#include <juce_core/juce_core.h>

namespace orva::markdownFiles
{

/** The file or folder that a link's path means, such as "/guide/set-up" for "Guide/02 Set up.md": see `linkPaths::create`. Gives no file
    (`juce::File()`) when there is none or the path would leave the root. */
juce::File find (const juce::File& root, const juce::String& path);

/** The page of a folder itself. No file when it has none. */
juce::File findReadme (const juce::File& folder);

/** A file that may not exist yet. No file when the path would leave the root. */
juce::File getBelow (const juce::File& root, const juce::String& path);

bool isPage (const juce::File&);
bool isPicture (const juce::String& path);

/** Whether a folder or one below it has a page. Others have pictures, for example. */
bool hasPages (const juce::File& folder);

/** The template of the web site, if it lies beside the pages. A chapter may have its name, too. */
juce::File findSiteTemplate (const juce::File& root);

/** The files and folders in a folder that may be part of the documentation below the root, by name. Repositories have hidden ones. */
juce::Array<juce::File> getEntries (const juce::File& root, const juce::File& folder);

} // namespace orva::markdownFiles
