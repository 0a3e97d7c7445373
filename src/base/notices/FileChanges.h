#pragma once

#include "base/notices/WeakListenerList.h"
#include "base/system/FileVersion.h"
#include "base/threads/WeakReference.h"

#include <juce_events/juce_events.h>

#include <unordered_map>

namespace orva
{

/** Finds out that a file has changed on the disk since somebody in the process began to play it. Then all that play it, in every instance,
    take its new audio, as they would when the project is opened again.

        const juce::SharedResourcePointer<FileChanges> changes;
*/
class FileChanges : private juce::AsyncUpdater
{
public:
    /** Files that may have changed, by their paths, and what they are now. */
    class Files
    {
    public:
        /** Is there now another version than the one that is played? */
        bool isBehind (const juce::File&, const FileVersion& played) const;

    private:
        friend class FileChanges;
        std::unordered_map<juce::String, FileVersion> versions;
    };

    class Listener
    {
    public:
        virtual ~Listener() = default;

        /** Message thread. */
        virtual void filesHaveChanged (const Files&) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    ~FileChanges() override                     { cancelPendingUpdate(); }

    // Any thread but the audio thread

    /** Call this when you have read a file to play it: others may have an older version. So may you, if it has changed, or has come, meanwhile. Then
        you are told, so first get ready for it: `filesHaveChanged` has to find the version that you play. */
    void fileIsRead (const juce::File&, const FileVersion&);

    /** The user has chosen a file that may be played already, or one that was missing may be there again. */
    void fileIsChosen (const juce::File&);

    /** Will a file be taken within seconds, perhaps? What a host renders offline waits for it. */
    bool isAnyAwaited() const noexcept;

    /** Message thread: tells the listeners now instead of in a moment. */
    void deliver()                              { handleUpdateNowIfNeeded(); }

    void addListener (Listener* l)              { listeners.add (l); }
    void removeListener (Listener* l)           { listeners.remove (l); }

private:
    void report (const juce::File&, const FileVersion&);
    void handleAsyncUpdate() override;

    juce::CriticalSection lock;
    std::unordered_map<juce::String, FileVersion> newest;
    Files changed;
    std::atomic<bool> isTelling { false };
    WeakListenerList<Listener> listeners;
};

} // namespace orva
