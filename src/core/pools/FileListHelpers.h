#pragma once

#include "core/pools/FileHandlerBase.h"

namespace orva::FileListHelpers
{

/** The file patterns of a kind of resource. */
juce::String getWildcardForFiles (FileHandlerBase::SubDirectories kind);

/** The files of a kind in the handler's folder, the newest first when sorted by time. */
juce::Array<juce::File> getSortedFileList (const FileHandlerBase* handler, FileHandlerBase::SubDirectories kind, bool sortByTime, bool searchRecursive);

} // namespace orva::FileListHelpers
