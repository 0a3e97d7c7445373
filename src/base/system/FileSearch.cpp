#include "base/system/FileSearch.h"

#include <filesystem>
#include "base/checked/CheckedInput.h"

namespace orva
{

juce::File getFileIn (const juce::File& folder, const juce::String& path)
{
    return juce::File (folder.getFullPathName() + "/" + path);
}

void forEachChild (const juce::File& folder, const std::function<bool (const juce::File&, bool isFolder)>& function)
{
    std::error_code error;
    std::filesystem::directory_iterator child (folder.getFullPathName().toStdString(), error);

    while (! error && child != std::filesystem::directory_iterator())
    {
        std::error_code isUnknown;
        const auto name = child->path().filename().string();

        if (! function (getFileIn (folder, checked::toText (name.data(), name.size())), child->is_directory (isUnknown)))
            return;

        child.increment (error);
    }
}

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
        auto mayGoOn = true;

        forEachChild (folder, [&] (const juce::File& child, bool isFolder) { return mayGoOn = ! isFolder || visit (child, parents, function); });
        parents.pop_back();
        return mayGoOn;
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
