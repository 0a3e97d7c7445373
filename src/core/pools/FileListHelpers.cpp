#include "core/pools/FileListHelpers.h"

#include "base/system/FileSearch.h"

#include <algorithm>

namespace orva
{

juce::String FileListHelpers::getWildcardForFiles (FileHandlerBase::SubDirectories kind)
{
    switch (kind)
    {
        case FileHandlerBase::AudioFiles:
        case FileHandlerBase::Samples:              return "*.wav;*.aif;*.aiff;*.olac;*.flac;*.WAV;*.AIF;*.AIFF;*.OLAC;*.FLAC";
        case FileHandlerBase::Images:               return "*.jpg;*.png;*.PNG;*.JPG";
        case FileHandlerBase::SampleMaps:
        case FileHandlerBase::XmlPresetBackups:     return "*.xml";
        case FileHandlerBase::MidiFiles:            return "*.mid;*.MID";
        case FileHandlerBase::UserPresets:          return "*.preset";
        case FileHandlerBase::Scripts:              return "*.js";
        case FileHandlerBase::Presets:              return "*.oip";
        default:                                    return "*.*";
    }
}

juce::Array<juce::File> FileListHelpers::getSortedFileList (const FileHandlerBase* handler, FileHandlerBase::SubDirectories kind, bool sortByTime, bool searchRecursive)
{
    const auto folder = handler->getSubDirectory (kind);

    if (! folder.isDirectory())
        return {};

    auto files = findFiles (folder, searchRecursive, getWildcardForFiles (kind));

    if (sortByTime)
    {
        std::vector<std::pair<juce::int64, juce::File>> dated;

        for (const auto& file : files)
            dated.emplace_back (file.getLastModificationTime().toMilliseconds() / 1000, file);

        std::stable_sort (dated.begin(), dated.end(), [] (const auto& a, const auto& b) { return a.first > b.first; });
        files.clearQuick();

        for (const auto& [time, file] : dated)
            files.add (file);
    }

    return files;
}

} // namespace orva
