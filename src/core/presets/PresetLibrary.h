#pragma once

#include <memory>
#include <vector>
#include <juce_events/juce_events.h>
#include "base/notices/WeakListenerList.h"

namespace orva
{

/** What the folders of user presets hold: one sorted list for each folder, from which all browsers of the process pick.

    A thread of its own reads the folders that are watched: at once, every few seconds, and after each change that it is told
    of. The rest belongs to the message thread. */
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
        juce::Identifier databaseKey;           ///< see PresetBrowserFileHelpers

        bool operator== (const Entry&) const = default;

        /** In a sorted list: letter case matters only between names that are otherwise equal. */
        bool operator< (const Entry&) const noexcept;
    };

    using List = std::vector<Entry>;

    class Viewer
    {
    public:
        virtual ~Viewer() = default;
        virtual void presetLibraryChanged() = 0;

    private:
        JUCE_DECLARE_WEAK_REFERENCEABLE (Viewer)
    };

    PresetLibrary();
    ~PresetLibrary() override;

    /** Instead of the folder that this viewer watched before. */
    void watch (Viewer&, const juce::File& folder);
    void stopWatching (Viewer&);

    /** Null until the folder was read. The list itself never changes. */
    std::shared_ptr<const List> getList (const juce::File& folder) const;

    /** Files have changed. Any thread. */
    void refresh()                              { notify(); }

private:
    struct Folder
    {
        juce::File file;
        std::vector<Viewer*> viewers;
        std::shared_ptr<const List> list;
    };

    void run() override;
    void handleAsyncUpdate() override           { viewers.call ([] (Viewer& v) { v.presetLibraryChanged(); }); }

    std::vector<juce::File> getWatchedFolders() const;
    void readFolder (const juce::File&);
    List findEntries (const juce::File& folder) const;
    void readDetails (List&, const List& previous) const;
    void publish (const juce::File& folder, List&&);

    WeakListenerList<Viewer> viewers;

    juce::CriticalSection lock;                 // for the folders
    std::vector<Folder> folders;
};

} // namespace orva
