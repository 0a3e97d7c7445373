#include "core/presets/PresetLibrary.h"

#include <algorithm>
#include <sys/stat.h>
#include "base/system/DiskQuestion.h"
#include "base/system/FileSearch.h"
#include "base/text/CharacterClass.h"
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
        return character == '/' ? juce::juce_wchar (1) : CharacterClass::toLowerCase (character);
    };

    for (auto a = path.getCharPointer(), b = otherPath.getCharPointer(); ! (a.isEmpty() && b.isEmpty());)
        if (const auto x = next (a), y = next (b); x != y)
            return x < y;

    return path < otherPath;
}

const PresetLibrary::Entry* PresetLibrary::findEntry (const List& list, const juce::String& path)
{
    const auto found = std::lower_bound (list.begin(), list.end(), path, [] (const auto& entry, const auto& p) { return Entry::comesBefore (entry.path, p); });
    return found != list.end() && found->path == path ? &*found : nullptr;
}

PresetLibrary::PresetLibrary() : juce::Thread ("Orva presets") {}

PresetLibrary::~PresetLibrary()
{
    signals->end = juce::jmax (1u, juce::Time::getMillisecondCounter());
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
    ++signals->numRefreshes;
    notify();
}

/** The path itself, or one below it */
static bool isInside (const juce::String& path, const juce::String& folder)
{
    return folder.isNotEmpty() && path.startsWith (folder) && (path.length() == folder.length() || path[folder.length()] == '/');
}

juce::File PresetLibrary::followMove (const juce::File& file, const juce::File& from, const juce::File& to)
{
    return file == from ? to : file.isAChildOf (from) ? juce::File (to.getFullPathName() + file.getFullPathName().substring (from.getFullPathName().length())) : file;
}

void PresetLibrary::addFollower (const void* owner, Follower follower)
{
    const juce::ScopedLock sl (lock);
    followers[owner] = std::move (follower);
}

void PresetLibrary::removeFollower (const void* owner)
{
    const juce::ScopedLock sl (lock);
    followers.erase (owner);
}

/** The list of a folder after something in it has moved. It may have come from elsewhere or gone there: then one path is empty. */
static PresetLibrary::List moveEntries (PresetLibrary::List list, const juce::File& folder, const juce::String& from, const juce::String& to, bool isPreset)
{
    std::erase_if (list, [&] (auto& entry) { return from.isNotEmpty() && isInside (entry.path, to.isEmpty() ? from : to); });

    for (auto& entry : list)
    {
        if (isInside (entry.path, from))
        {
            entry.path = to + entry.path.substring (from.length());
            entry.file = getFileIn (folder, entry.path);
        }
    }

    // With the folders that were made for it
    for (auto path = to; path.isNotEmpty(); path = path.containsChar ('/') ? path.upToLastOccurrenceOf ("/", false, false) : juce::String())
        if (std::none_of (list.begin(), list.end(), [&] (auto& entry) { return entry.path == path; }))
            list.push_back ({ .file = getFileIn (folder, path), .path = path, .isFolder = ! isPreset || path != to });

    std::sort (list.begin(), list.end());
    return list;
}

void PresetLibrary::fileMoved (const juce::File& source, const juce::File& target)
{
    const auto isPreset = PresetBrowserFileHelpers::isVisiblePreset (target) && ! target.isDirectory();

    {
        const juce::ScopedLock sl (lock);

        for (auto& folder : folders)
        {
            const auto getPath = [&] (const juce::File& file) { return file.isAChildOf (folder.file) ? file.getFullPathName().substring (folder.file.getFullPathName().length() + 1) : juce::String(); };

            if (const auto from = getPath (source), to = getPath (target); folder.list != nullptr && from != to)
                folder.list = std::make_shared<const List> (moveEntries (*folder.list, folder.file, from, to, isPreset));
        }

        ++numMoves;

        if (source != juce::File() && target != juce::File())
            for (const auto& [owner, follower] : followers)
                follower (source, target);
    }

    triggerAsyncUpdate();
    notify();
}

std::shared_ptr<const PresetLibrary::List> PresetLibrary::getList (const juce::File& file) const
{
    const juce::ScopedLock sl (lock);
    const auto folder = std::find_if (folders.begin(), folders.end(), [&] (const auto& f) { return f.file == file; });
    return folder != folders.end() ? folder->list : nullptr;
}

std::shared_ptr<const PresetLibrary::List> PresetLibrary::findList (const juce::File& file, int longestWait)
{
    const auto isCurrent = [&]
    {
        const juce::ScopedLock sl (lock);
        const auto& folder = getFolder (file);
        return folder.list != nullptr && folder.numRefreshesRead == signals->numRefreshes;
    };

    {
        const juce::ScopedLock sl (lock);

        // Nobody keeps it new: the next one who asks gets what is found now.
        if (auto& folder = getFolder (file); folder.viewers.empty())
        {
            folder.isWanted = true;
            notify();
        }
    }

    startThread (juce::Thread::Priority::low);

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
        if (const auto isWanted = std::exchange (folder.isWanted, false); isWanted || ! folder.viewers.empty() || folder.numRefreshesRead != signals->numRefreshes)
            files.push_back (folder.file);

    return files;
}

//==============================================================================
void PresetLibrary::run()
{
    while (! threadShouldExit())
    {
        const auto files = takeFoldersToRead();

        // Thousands of files take a while, and nobody waits for their tags.
        for (const auto& file : files)
            runGuarded ([&] { readNames (file); });

        for (const auto& file : files)
            runGuarded ([&] { readDetails (file); });

        wait (files.empty() ? -1 : timeBetweenReads);
    }
}

/** When the last instance goes, its host doesn't wait for a drive that has stopped answering. */
bool PresetLibrary::mayWaitForDisk() const
{
    constexpr juce::uint32 longestWaitAtEnd = 1000;
    return signals->end == 0 || juce::Time::getMillisecondCounter() - signals->end < longestWaitAtEnd;
}

/** Lists only names, with what was known of them: the disk may take milliseconds for each question about a file. */
static PresetLibrary::List findEntries (const juce::File& root, const PresetLibrary::List* previous, const std::atomic<juce::uint32>& end)
{
    PresetLibrary::List list;
    const auto rootLength = root.getFullPathName().length() + 1;

    forEachFile (root, [&] (const juce::File& file, bool isFolder)
    {
        if (isFolder || PresetBrowserFileHelpers::isVisiblePreset (file))
        {
            PresetLibrary::Entry entry { .file = file, .path = file.getFullPathName().substring (rootLength), .isFolder = isFolder };
            const auto* known = previous != nullptr ? PresetLibrary::findEntry (*previous, entry.path) : nullptr;
            list.push_back (known != nullptr && known->isFolder == isFolder ? *known : std::move (entry));
        }

        return end == 0;
    });

    std::sort (list.begin(), list.end());
    return list;
}

void PresetLibrary::readNames (const juce::File& folder)
{
    int numRefreshesRead = 0, numMovesRead = 0;

    {
        const juce::ScopedLock sl (lock);
        numRefreshesRead = signals->numRefreshes;
        numMovesRead = numMoves;
    }

    auto list = askDisk ([folder, previous = getList (folder), s = signals] { return findEntries (folder, previous.get(), s->end); }, [this] { return mayWaitForDisk(); });

    if (list.has_value() && ! threadShouldExit())
        publish (folder, std::move (*list), numRefreshesRead, numMovesRead);
}

static void updateDetails (PresetLibrary::Entry& entry)
{
    struct stat status {};

    if (entry.isFolder || stat (entry.file.getFullPathName().toRawUTF8(), &status) != 0)
        return;

    const auto time = static_cast<juce::int64> (status.st_mtim.tv_sec) * 1000 + status.st_mtim.tv_nsec / 1000000;
    const auto size = static_cast<juce::int64> (status.st_size);

    if (std::exchange (entry.time, time) == time && std::exchange (entry.size, size) == size)
        return;

    const auto details = PresetBrowserFileHelpers::readDetails (entry.file);
    entry.tags = details.tags;
    entry.requiredExpansions = details.requiredExpansions;
}

/** Stops when somebody tells of new files: their names come first. */
void PresetLibrary::readDetails (const juce::File& folder)
{
    std::shared_ptr<const List> present;
    int numRefreshesRead = 0, numMovesRead = 0;

    {
        const juce::ScopedLock sl (lock);
        const auto& known = getFolder (folder);
        numRefreshesRead = known.numRefreshesRead;
        numMovesRead = numMoves;
        present = known.list;
    }

    if (present == nullptr)
        return;

    auto list = askDisk ([present, numRefreshesRead, s = signals]
    {
        auto entries = *present;

        for (auto entry = entries.begin(); entry != entries.end() && s->end == 0 && s->numRefreshes == numRefreshesRead; ++entry)
            updateDetails (*entry);

        return entries;
    }, [this] { return mayWaitForDisk(); });

    if (list.has_value() && ! threadShouldExit())
        publish (folder, std::move (*list), numRefreshesRead, numMovesRead);
}

void PresetLibrary::publish (const juce::File& file, List&& list, int numRefreshesRead, int numMovesRead)
{
    const juce::ScopedLock sl (lock);
    auto& folder = getFolder (file);
    folder.numRefreshesRead = numRefreshesRead;

    // Presets that were moved while the folder was read have their new place already. Other changes come with the next look.
    if (folder.list != nullptr && numMovesRead != numMoves)
    {
        folder.isWanted = true;
        auto newer = *folder.list;

        for (auto& entry : newer)
            if (const auto* found = findEntry (list, entry.path))
                entry = *found;

        list = std::move (newer);
    }

    if (folder.list != nullptr && *folder.list == list)
        return;

    folder.list = std::make_shared<const List> (std::move (list));
    triggerAsyncUpdate();
}

} // namespace orva
