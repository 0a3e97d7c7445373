#include "base/system/FileSearch.h"

#include <filesystem>

namespace orva
{

namespace
{
    using Path = std::filesystem::path;

    void addFiles (const juce::File& folder, const juce::String& wildcards, std::vector<Path>& parents, juce::Array<juce::File>& files)
    {
        std::error_code error;
        const auto place = std::filesystem::canonical (folder.getFullPathName().toStdString(), error);

        if (error || std::find (parents.begin(), parents.end(), place) != parents.end())
            return;

        parents.push_back (place);
        files.addArray (folder.findChildFiles (juce::File::findFiles, false, wildcards));

        for (const auto& child : folder.findChildFiles (juce::File::findDirectories, false))
            addFiles (child, wildcards, parents, files);

        parents.pop_back();
    }
}

juce::Array<juce::File> findFiles (const juce::File& folder, bool recursive, const juce::String& wildcards)
{
    if (! recursive)
        return folder.findChildFiles (juce::File::findFiles, false, wildcards);

    juce::Array<juce::File> files;
    std::vector<Path> parents;
    addFiles (folder, wildcards, parents, files);
    return files;
}

} // namespace orva
