#include "base/notices/FileChanges.h"

#include "base/system/DiskFile.h"

namespace orva
{

bool FileChanges::Files::isBehind (const juce::File& file, const FileVersion& played) const
{
    const auto found = versions.find (file.getFullPathName());
    return found != versions.end() && found->second != played;
}

void FileChanges::fileIsRead (const juce::File& file, const FileVersion& version)
{
    if (file == juce::File())
        return;

    if (! version.exists())
        return fileIsChosen (file);

    {
        const juce::ScopedLock sl (lock);
        const auto [known, isNew] = newest.try_emplace (file.getFullPathName(), version);

        if (isNew || known->second == version)
            return;
    }

    // A slow reader may tell of an older version than the last one: what counts is the file itself.
    const auto present = DiskFile::findVersion (file);

    {
        const juce::ScopedLock sl (lock);
        newest[file.getFullPathName()] = present;
    }

    report (file, present);
}

void FileChanges::fileIsChosen (const juce::File& file)
{
    report (file, DiskFile::findVersion (file));
}

bool FileChanges::isAnyAwaited() const noexcept
{
    return DiskFile::isAnyAwaited() || isUpdatePending() || isTelling;
}

/** Nobody takes a file that isn't there, and another thread may just have found it. */
void FileChanges::report (const juce::File& file, const FileVersion& version)
{
    if (! version.exists())
        return;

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

    isTelling = true;
    listeners.call ([&] (Listener& l) { l.filesHaveChanged (files); });
    isTelling = false;
}

} // namespace orva
