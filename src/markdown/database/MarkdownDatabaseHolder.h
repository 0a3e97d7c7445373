#pragma once

#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "markdown/database/MarkdownDataBase.h"

namespace orva
{

class DocumentationCache;
class MarkdownContentProcessor;

/** Owns a documentation's database, and tells all that show it when there is a new one. Subclasses know where the pages come from: a folder of
    Markdown files, or the cache files that were made of them.

    Any thread may rebuild the database. It is replaced, and everybody is told, with the message lock held. */
class MarkdownDatabaseHolder
{
public:
    class DatabaseListener
    {
    public:
        virtual ~DatabaseListener() = default;
        virtual void databaseWasRebuild() = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** Called on the thread of the update. */
    class ServerUpdateListener
    {
    public:
        virtual ~ServerUpdateListener() = default;
        virtual void serverUpdateStateStarted() {}
        virtual void serverUpdateFinished (bool /*success*/) {}

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    MarkdownDatabaseHolder() = default;
    virtual ~MarkdownDatabaseHolder() = default;

    /** The folder of the pages */
    virtual juce::File getRootDirectory() const = 0;

    /** The folder of the cache files */
    virtual juce::File getCacheDirectory() const = 0;

    /** The cache for `usesCachedData`: that of the cache directory, if nothing else. */
    virtual std::shared_ptr<const DocumentationCache> getCache() const;

    /** Gives it the link resolvers and image providers that fit the database. */
    virtual void installResolvers (MarkdownContentProcessor&) = 0;

    /** Makes the generators of the items below the root. Not asked when the database comes from the cache. */
    virtual std::vector<std::unique_ptr<MarkdownDataBase::ItemGeneratorBase>> createItemGenerators() = 0;

    /** The documentation server. Ends with a slash; empty for none. */
    virtual juce::URL getBaseURL() const                { return {}; }

    virtual bool usesCachedData() const                 { return forceCachedData || ! hasRootDirectory(); }
    bool hasRootDirectory() const                       { return getRootDirectory().isDirectory(); }

    //==============================================================================
    using Database = std::shared_ptr<const MarkdownDataBase>;
    Database getDatabase() const;

    /** Returns false when its thread was asked to stop; then the present database stays. */
    bool rebuildDatabase();

    /** Rebuilds it from the cache when that has other files than before, whoever has made them. Message thread. */
    void followCacheFiles();

    /** Rebuilds it if that changes anything. */
    void setForceCachedData (bool shouldUseCache);

    /** The last rebuild found no cache file. */
    bool isCacheMissing() const noexcept                { return cacheMissing; }

    /** Gets values from 0 to 1 while the database is rebuilt; may be null. */
    void setProgressCounter (std::atomic<double>* counter) noexcept     { progressCounter = counter; }

    //==============================================================================
    /** It also gets its resolvers. The processor removes itself. */
    void addContentProcessor (MarkdownContentProcessor&);
    void removeContentProcessor (MarkdownContentProcessor*);

    void addDatabaseListener (DatabaseListener* listener)           { listeners.add (listener); }
    void removeDatabaseListener (DatabaseListener* listener)        { listeners.remove (listener); }

    WeakListenerList<ServerUpdateListener> updateListeners;

    //==============================================================================
    /** Where pages are talked about */
    struct Discussion
    {
        MarkdownLink page, thread;
    };

    std::vector<Discussion> discussionLinks;

    /** Pages of the database end with the way to the next one. */
    bool createFooter = true;

protected:
    bool forceCachedData = false;

private:
    MarkdownDataBase::Item generateItems (const juce::File& rootDirectory);
    void setProgress (double) const;

    mutable juce::SpinLock databaseLock;
    Database database = std::make_shared<const MarkdownDataBase>();
    juce::String cacheVersion;      // that the database was made of; empty for files
    std::atomic<bool> cacheMissing { false };
    std::atomic<std::atomic<double>*> progressCounter { nullptr };
    WeakListenerList<MarkdownContentProcessor> contentProcessors;
    WeakListenerList<DatabaseListener> listeners;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (MarkdownDatabaseHolder)
};

} // namespace orva
