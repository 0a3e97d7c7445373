#pragma once

#include "core/pools/PoolReference.h"

#include <juce_events/juce_events.h>

#include <atomic>

namespace orva
{

/** What every resource pool has in common: its embedded data, its listeners and the notices that they get.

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
        Listener();
        virtual ~Listener();

        virtual void poolEntryAdded()                   {}
        virtual void poolEntryRemoved()                 {}
        virtual void poolEntryChanged (Reference)       {}
        virtual void poolEntryReloaded (Reference)      {}

        JUCE_DECLARE_WEAK_REFERENCEABLE (Listener)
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

    PoolBase (MainController* controller, FileHandlerBase* parentHandler);
    ~PoolBase() override;

    virtual int getNumLoadedFiles() const = 0;

    /** The reference of a loaded entry; the default reference for an index without a live entry. */
    virtual Reference getReference (int index) const = 0;

    /** Forgets every entry. Those that somebody else holds stay alive. */
    virtual void clearData() = 0;

    /** The metadata of a loaded entry, or void. */
    virtual juce::var getAdditionalData (const Reference& reference) const = 0;

    /** What pool views show of an entry. */
    virtual juce::StringArray getTextDataForId (int index) const = 0;

    /** Encodes a loaded entry; writes nothing for any other reference. */
    virtual void writeItemToOutput (juce::OutputStream& output, const Reference& reference) = 0;

    virtual juce::Identifier getId() const = 0;

    void addListener (Listener* listener);

    /** With null it drops the listeners that are gone. */
    void removeListener (Listener* listener);

    /** Asynchronous notices replace one another until the message thread delivers the last. */
    void notifyPoolChange (EventType event, juce::NotificationType notification, const Reference& reference = {});

    DataProvider& getDataProvider() const noexcept          { return *dataProvider; }
    FileHandlerBase* getFileHandler() const noexcept        { return parentHandler; }

    /** When set, entries are shared with the pools of every other instance in the process. */
    void setUseSharedCache (bool shouldShare) noexcept      { useSharedCache = shouldShare; }
    bool usesSharedCache() const noexcept                   { return useSharedCache; }

protected:
    std::atomic<bool> useSharedCache { false };

private:
    class Notifier;

    FileHandlerBase* const parentHandler;
    std::unique_ptr<Notifier> notifier;
    std::unique_ptr<DataProvider> dataProvider;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PoolBase)
};

} // namespace orva
