#include "base/notices/FileChanges.h"

namespace orva
{

bool FileChanges::Files::isBehind (const juce::File& file, const FileVersion& played) const
{
    const auto found = versions.find (file.getFullPathName());
    return found != versions.end() && found->second.exists() && found->second != played;
}

void FileChanges::fileIsRead (const juce::File& file, const FileVersion& version)
{
    if (! version.exists())
        return;

    {
        const juce::ScopedLock sl (lock);

        if (const auto [known, isNew] = newest.try_emplace (file.getFullPathName(), version); isNew || std::exchange (known->second, version) == version)
            return;
    }

    report (file, version);
}

void FileChanges::report (const juce::File& file, const FileVersion& version)
{
    {
        const juce::ScopedLock sl (lock);
        changed.versions[file.getFullPathName()] = version;
    }

    triggerAsyncUpdate();
}

void FileChanges::handleAsyncUpdate()
{
    Files files;

    {
        const juce::ScopedLock sl (lock);
        std::swap (files, changed);
    }

    listeners.call ([&] (Listener& l) { l.filesHaveChanged (files); });
}

} // namespace orva
