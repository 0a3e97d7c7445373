#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <vector>
#include <juce_events/juce_events.h>
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

namespace orva
{

/** The presets of the user's folders: one sorted list for each folder, from which all browsers of the process pick, and which the
    arrows follow.

    A thread of its own reads the folders that are watched: at once, every few seconds, and after each change that it is told
    of. */
class PresetLibrary : private juce::Thread,
                      private juce::AsyncUpdater
{
public:
    /** A preset, or a folder that may hold some. */
    struct Entry
    {
        juce::File file;
        juce::String path;                      ///< below the library's folder, with its extension
        bool isFolder = false;

        // Of presets only
        juce::int64 time = 0, size = 0;
        juce::StringArray tags, requiredExpansions;

        bool operator== (const Entry&) const = default;

        /** In a sorted list: letter case matters only between names that are otherwise equal. What a folder holds comes right behind it. */
        bool operator< (const Entry& other) const noexcept      { return comesBefore (path, other.path); }
        static bool comesBefore (const juce::String& path, const juce::String& otherPath) noexcept;
    };

    using List = std::vector<Entry>;

    /** Null when the list hasn't got it. */
    static const Entry* findEntry (const List&, const juce::String& path);

    class Viewer
    {
    public:
        virtual ~Viewer() = default;
        virtual void presetLibraryChanged() = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    PresetLibrary();
    ~PresetLibrary() override;

    // Message thread

    /** Instead of the folder that this viewer watched before. */
    void watch (Viewer&, const juce::File& folder);
    void stopWatching (Viewer&);

    // Any thread

    /** Null until the folder was read. The list itself never changes. */
    std::shared_ptr<const List> getList (const juce::File& folder) const;

    /** The same for a folder that nobody may be watching. It waits a moment, in milliseconds, for a list with all changes that were told. */
    std::shared_ptr<const List> findList (const juce::File& folder, int longestWait = 50);

    /** Calls the function on the message thread as soon as there is a list. */
    void callWhenRead (const juce::File& folder, std::function<void()>);

    /** Files have changed. */
    void refresh();

    /** The same for one file or folder that was moved, added (from nothing) or deleted (to nothing): all lists show it at once, also those of
        slow disks. */
    void fileMoved (const juce::File& from, const juce::File& to);

    /** Where a file is after that move, which may have been one of its folder. */
    static juce::File followMove (const juce::File&, const juce::File& from, const juce::File& to);

    /** For whoever knows presets by their paths: called at each move, on the thread that tells of it, until the owner stops it. */
    using Follower = std::function<void (const juce::File& from, const juce::File& to)>;
    void addFollower (const void* owner, Follower);
    void removeFollower (const void* owner);

private:
    struct Folder
    {
        juce::File file;
        std::vector<Viewer*> viewers;
        std::shared_ptr<const List> list;
        std::vector<std::function<void()>> waiting;
        int numRefreshesRead = -1;              ///< what the list knows of
        bool isWanted = false;                  ///< by somebody who doesn't watch it
    };

    void run() override;
    void handleAsyncUpdate() override;

    Folder& getFolder (const juce::File&);      // with the lock held
    std::vector<juce::File> takeFoldersToRead();
    void readNames (const juce::File& folder);
    void readDetails (const juce::File& folder);
    bool mayWaitForDisk() const;
    void publish (const juce::File& folder, List&&, int numRefreshesRead, int numMovesRead);

    /** For work on the disk, which outlives the library when a drive has stopped answering. */
    struct Signals
    {
        std::atomic<int> numRefreshes { 0 };            ///< that were told
        std::atomic<juce::uint32> end { 0 };            ///< of the library, in milliseconds; 0 while it lives
    };

    const std::shared_ptr<Signals> signals = std::make_shared<Signals>();
    WeakListenerList<Viewer> viewers;

    juce::CriticalSection lock;                 // for all below
    std::vector<Folder> folders;
    std::map<const void*, Follower> followers;
    int numMoves = 0;                           ///< that were told
};

} // namespace orva
