#pragma once

#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "core/pools/PoolReference.h"

#include <juce_events/juce_events.h>

#include <atomic>

namespace orva
{

/** Base of all resource pools: its embedded data, its listeners and the notices that they get.

    A pool holds the loaded resources of one kind for one root of resources. Its operations may be called on any thread;
    listeners are called on the message thread, only `poolEntryReloaded` comes at once on the thread that reloads.
*/
class PoolBase : public ControlledObject
{
public:
    using Reference = PoolHelpers::Reference;

    enum class EventType : int { Added = 0, Removed, Changed, Reloaded };

    struct Listener
    {
        virtual ~Listener() = default;

        virtual void poolEntryAdded()                   {}
        virtual void poolEntryRemoved()                 {}
        virtual void poolEntryChanged (Reference)       {}
        virtual void poolEntryReloaded (Reference)      {}

        ORVA_WEAK_REFERENCEABLE
    };

    /** Holds the pool's notices back while it lives, then sends one of its kind. */
    class NotificationSuspender
    {
    public:
        NotificationSuspender (PoolBase& pool, EventType sendAtEnd);
        ~NotificationSuspender();

    private:
        PoolBase& pool;
        const EventType eventAtEnd;

        JUCE_DECLARE_NON_COPYABLE (NotificationSuspender)
    };

    /** Reads and writes the pool's compressed resource blob: see core/pools/PoolDataProvider.h */
    class DataProvider;

    PoolBase (MainController* controller, FileHandlerBase* parentHandler, FileHandlerBase::SubDirectories kind);
    ~PoolBase() override;

    virtual int getNumLoadedFiles() const = 0;

    /** The reference of a loaded entry; the default reference for an index without a live entry. */
    virtual Reference getReference (int index) const = 0;

    /** Forgets every entry. Those that somebody else holds stay alive. */
    virtual void clearData() = 0;

    /** The metadata of a loaded entry, or void. */
    virtual juce::var getAdditionalData (const Reference& reference) const = 0;

    /** The description of an entry for pool views. */
    virtual juce::StringArray getTextDataForId (int index) const = 0;

    /** Encodes a loaded entry; writes nothing for any other reference. */
    virtual void writeItemToOutput (juce::OutputStream& output, const Reference& reference) = 0;

    virtual juce::Identifier getId() const = 0;

    void addListener (Listener* listener)                   { listeners.add (listener); }

    /** With null it drops the listeners that are gone. */
    void removeListener (Listener* listener)                { listeners.remove (listener); }

    /** Asynchronous notices replace one another until the message thread delivers the last. */
    void notifyPoolChange (EventType event, juce::NotificationType notification, const Reference& reference = {});

    DataProvider& getDataProvider() const noexcept          { return *dataProvider; }
    FileHandlerBase* getFileHandler() const noexcept        { return parentHandler; }

    /** The kind of resource that the pool serves. */
    FileHandlerBase::SubDirectories getKind() const noexcept    { return kind; }

    /** When set, entries are shared with the pools of every other instance in the process. */
    void setUseSharedCache (bool shouldShare) noexcept      { useSharedCache = shouldShare; }
    bool usesSharedCache() const noexcept                   { return useSharedCache; }

private:
    /** Keeps the last event until the message thread delivers it. */
    struct Notifier : juce::AsyncUpdater
    {
        explicit Notifier (PoolBase& p) : pool (p) {}
        ~Notifier() override                                { cancelPendingUpdate(); }

        void store (EventType newEvent, const Reference& newReference);
        void handleAsyncUpdate() override;

        PoolBase& pool;
        std::atomic<bool> suspended { false };

    private:
        juce::CriticalSection lock;
        EventType event = EventType::Added;
        Reference reference;
    };

    FileHandlerBase* const parentHandler;
    const FileHandlerBase::SubDirectories kind;
    std::atomic<bool> useSharedCache { false };
    std::unique_ptr<DataProvider> dataProvider;
    WeakListenerList<Listener> listeners;
    Notifier notifier { *this };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PoolBase)
};

} // namespace orva
