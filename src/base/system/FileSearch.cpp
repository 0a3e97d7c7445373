#include "base/system/FileSearch.h"

#include <filesystem>

namespace orva
{

namespace
{
    using Path = std::filesystem::path;

    bool visit (const juce::File& folder, std::vector<Path>& parents, const std::function<bool (const juce::File&)>& function)
    {
        std::error_code error;
        const auto place = std::filesystem::canonical (folder.getFullPathName().toStdString(), error);

        if (error || std::find (parents.begin(), parents.end(), place) != parents.end())
            return true;

        if (! function (folder))
            return false;

        parents.push_back (place);

        for (const auto& child : folder.findChildFiles (juce::File::findDirectories, false))
            if (! visit (child, parents, function))
                return false;

        parents.pop_back();
        return true;
    }
}

bool forEachFolder (const juce::File& folder, const std::function<bool (const juce::File&)>& function)
{
    std::vector<Path> parents;
    return visit (folder, parents, function);
}

juce::Array<juce::File> findFiles (const juce::File& folder, bool recursive, const juce::String& wildcards)
{
    if (! recursive)
        return folder.findChildFiles (juce::File::findFiles, false, wildcards);

    juce::Array<juce::File> files;

    forEachFolder (folder, [&] (const juce::File& f)
    {
        files.addArray (f.findChildFiles (juce::File::findFiles, false, wildcards));
        return true;
    });

    return files;
}

} // namespace orva
