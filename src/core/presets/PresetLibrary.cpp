#include "core/presets/PresetLibrary.h"

#include <algorithm>
#include "base/system/FileSearch.h"
#include "base/threads/RunGuarded.h"
#include "core/presets/PresetBrowserFileHelpers.h"

namespace orva
{

static constexpr int timeBetweenReads = 4000;

bool PresetLibrary::Entry::comesBefore (const juce::String& path, const juce::String& otherPath) noexcept
{
    const auto next = [] (juce::String::CharPointerType& text)
    {
        const auto character = text.getAndAdvance();
        return character == '/' ? juce::juce_wchar (1) : juce::CharacterFunctions::toLowerCase (character);
    };

    for (auto a = path.getCharPointer(), b = otherPath.getCharPointer(); ! (a.isEmpty() && b.isEmpty());)
        if (const auto x = next (a), y = next (b); x != y)
            return x < y;

    return path < otherPath;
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
PresetLibrary::Folder& PresetLibrary::getFolder (const juce::File& file)
{
    const auto folder = std::find_if (folders.begin(), folders.end(), [&] (const auto& f) { return f.file == file; });
    return folder != folders.end() ? *folder : folders.emplace_back (Folder { .file = file });
}

void PresetLibrary::watch (Viewer& viewer, const juce::File& file)
{
    stopWatching (viewer);

    {
        const juce::ScopedLock sl (lock);
        getFolder (file).viewers.push_back (&viewer);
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

void PresetLibrary::refresh()
{
    {
        const juce::ScopedLock sl (lock);
        ++numChanges;
    }

    notify();
}

std::shared_ptr<const PresetLibrary::List> PresetLibrary::getList (const juce::File& file) const
{
    const juce::ScopedLock sl (lock);
    const auto folder = std::find_if (folders.begin(), folders.end(), [&] (const auto& f) { return f.file == file; });
    return folder != folders.end() ? folder->list : nullptr;
}

std::shared_ptr<const PresetLibrary::List> PresetLibrary::findList (const juce::File& file)
{
    constexpr int longestWait = 50;

    const auto isCurrent = [&]
    {
        const juce::ScopedLock sl (lock);
        return getFolder (file).isCurrent (numChanges);
    };

    // Without a viewer it may be old: the next one who asks gets a newer one.
    {
        const juce::ScopedLock sl (lock);
        getFolder (file).isWanted = true;
    }

    startThread (juce::Thread::Priority::low);
    notify();

    for (int waited = 0; waited < longestWait && ! isCurrent(); ++waited)
        juce::Thread::sleep (1);

    return getList (file);
}

void PresetLibrary::callWhenRead (const juce::File& file, std::function<void()> function)
{
    const juce::ScopedLock sl (lock);
    auto& folder = getFolder (file);
    folder.waiting.push_back (std::move (function));

    if (folder.list != nullptr)
        triggerAsyncUpdate();
}

void PresetLibrary::handleAsyncUpdate()
{
    std::vector<std::function<void()>> functions;

    {
        const juce::ScopedLock sl (lock);

        for (auto& folder : folders)
            if (folder.list != nullptr)
                for (auto& function : std::exchange (folder.waiting, {}))
                    functions.push_back (std::move (function));
    }

    for (auto& function : functions)
        function();

    viewers.call ([] (Viewer& v) { v.presetLibraryChanged(); });
}

std::vector<juce::File> PresetLibrary::takeFoldersToRead()
{
    const juce::ScopedLock sl (lock);
    std::vector<juce::File> files;

    for (auto& folder : folders)
        if (const auto isWanted = std::exchange (folder.isWanted, false); isWanted || ! folder.viewers.empty() || folder.numChangesRead != numChanges)
            files.push_back (folder.file);

    return files;
}

//==============================================================================
void PresetLibrary::run()
{
    while (! threadShouldExit())
    {
        const auto files = takeFoldersToRead();

        for (const auto& file : files)
            runGuarded ([&] { readFolder (file); });

        wait (files.empty() ? -1 : timeBetweenReads);
    }
}

void PresetLibrary::readFolder (const juce::File& folder)
{
    int numKnownChanges = 0;

    {
        const juce::ScopedLock sl (lock);
        numKnownChanges = numChanges;
    }

    auto list = findEntries (folder);
    const auto previous = getList (folder);

    if (previous == nullptr)
        publish (folder, List (list), numKnownChanges);     // names first: thousands of files take a while

    readDetails (list, previous != nullptr ? *previous : List());

    if (! threadShouldExit())
        publish (folder, std::move (list), numKnownChanges);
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
                                  found.getFileSize(), {}, {} });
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
    }
}

void PresetLibrary::publish (const juce::File& file, List&& list, int numKnownChanges)
{
    const juce::ScopedLock sl (lock);
    auto& folder = getFolder (file);
    folder.numChangesRead = numKnownChanges;

    if (folder.list != nullptr && *folder.list == list)
        return;

    folder.list = std::make_shared<const List> (std::move (list));
    triggerAsyncUpdate();
}

} // namespace orva
