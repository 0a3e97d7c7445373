#include "core/presets/PresetLibrary.h"

#include <algorithm>
#include "base/system/FileSearch.h"
#include "base/threads/RunGuarded.h"
#include "core/presets/PresetBrowserFileHelpers.h"

namespace orva
{

static constexpr int timeBetweenReads = 4000;

bool PresetLibrary::Entry::operator< (const Entry& other) const noexcept
{
    const auto order = path.compareIgnoreCase (other.path);
    return order != 0 ? order < 0 : path < other.path;
}

PresetLibrary::PresetLibrary() : juce::Thread ("Orva presets") {}

PresetLibrary::~PresetLibrary()
{
    signalThreadShouldExit();
    notify();
    waitForThreadToExit (-1);
    cancelPendingUpdate();
}

//==============================================================================
void PresetLibrary::watch (Viewer& viewer, const juce::File& file)
{
    stopWatching (viewer);

    {
        const juce::ScopedLock sl (lock);
        auto folder = std::find_if (folders.begin(), folders.end(), [&] (const auto& f) { return f.file == file; });

        if (folder == folders.end())
            folder = folders.insert (folder, { file, {}, nullptr });

        folder->viewers.push_back (&viewer);
    }

    viewers.add (&viewer);
    startThread (juce::Thread::Priority::low);
    refresh();
}

void PresetLibrary::stopWatching (Viewer& viewer)
{
    viewers.remove (&viewer);
    const juce::ScopedLock sl (lock);

    for (auto& folder : folders)
        std::erase (folder.viewers, &viewer);
}

std::shared_ptr<const PresetLibrary::List> PresetLibrary::getList (const juce::File& file) const
{
    const juce::ScopedLock sl (lock);
    const auto folder = std::find_if (folders.begin(), folders.end(), [&] (const auto& f) { return f.file == file; });
    return folder != folders.end() ? folder->list : nullptr;
}

std::vector<juce::File> PresetLibrary::getWatchedFolders() const
{
    const juce::ScopedLock sl (lock);
    std::vector<juce::File> watched;

    for (const auto& folder : folders)
        if (! folder.viewers.empty())
            watched.push_back (folder.file);

    return watched;
}

//==============================================================================
void PresetLibrary::run()
{
    while (! threadShouldExit())
    {
        const auto watched = getWatchedFolders();

        for (const auto& folder : watched)
            runGuarded ([&] { readFolder (folder); });

        wait (watched.empty() ? -1 : timeBetweenReads);
    }
}

void PresetLibrary::readFolder (const juce::File& folder)
{
    auto list = findEntries (folder);
    const auto previous = getList (folder);

    if (previous == nullptr)
        publish (folder, List (list));      // names first: thousands of files take a while

    readDetails (list, previous != nullptr ? *previous : List());

    if (! threadShouldExit())
        publish (folder, std::move (list));
}

PresetLibrary::List PresetLibrary::findEntries (const juce::File& root) const
{
    List list;
    const auto rootLength = root.getFullPathName().length() + 1;

    forEachFolder (root, [&] (const juce::File& folder)
    {
        for (const auto& found : juce::RangedDirectoryIterator (folder, false, "*", juce::File::findFilesAndDirectories))
        {
            const auto file = found.getFile();

            if (found.isDirectory() || PresetBrowserFileHelpers::isVisiblePreset (file))
                list.push_back ({ file, file.getFullPathName().substring (rootLength), found.isDirectory(), found.getModificationTime().toMilliseconds(),
                                  found.getFileSize(), {}, {}, {} });
        }

        return ! threadShouldExit();
    });

    std::sort (list.begin(), list.end());
    return list;
}

void PresetLibrary::readDetails (List& list, const List& previous) const
{
    for (auto& entry : list)
    {
        if (threadShouldExit())
            return;

        if (entry.isFolder)
        {
            entry.time = entry.size = 0;    // of no interest, but they change with each file in it
            continue;
        }

        const auto known = std::lower_bound (previous.begin(), previous.end(), entry);

        if (known != previous.end() && known->path == entry.path && known->time == entry.time && known->size == entry.size)
        {
            entry = *known;
            continue;
        }

        const auto details = PresetBrowserFileHelpers::readDetails (entry.file);
        entry.tags = details.tags;
        entry.requiredExpansions = details.requiredExpansions;
        entry.databaseKey = PresetBrowserFileHelpers::getDatabaseKey (entry.file);
    }
}

void PresetLibrary::publish (const juce::File& file, List&& list)
{
    const juce::ScopedLock sl (lock);

    for (auto& folder : folders)
    {
        if (folder.file == file && (folder.list == nullptr || *folder.list != list))
        {
            folder.list = std::make_shared<const List> (std::move (list));
            triggerAsyncUpdate();
            return;
        }
    }
}

} // namespace orva
