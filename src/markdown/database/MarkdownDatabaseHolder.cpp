#include "markdown/database/MarkdownDatabaseHolder.h"
#include "markdown/database/DocumentationCache.h"
#include "markdown/database/MarkdownContentProcessor.h"

#include <juce_events/juce_events.h>

namespace orva
{

MarkdownDatabaseHolder::Database MarkdownDatabaseHolder::getDatabase() const
{
    const juce::SpinLock::ScopedLockType sl (databaseLock);
    return database;
}

std::shared_ptr<const DocumentationCache> MarkdownDatabaseHolder::getCache() const
{
    return DocumentationCache::get (getCacheDirectory());
}

void MarkdownDatabaseHolder::setProgress (double progress) const
{
    if (auto* counter = progressCounter.load())
        *counter = progress;
}

MarkdownDataBase::Item MarkdownDatabaseHolder::generateItems (const juce::File& rootDirectory)
{
    const auto generators = createItemGenerators();
    MarkdownDataBase::Item root;
    root.url = MarkdownLink (rootDirectory, "/");

    for (size_t i = 0; i < generators.size() && ! juce::Thread::currentThreadShouldExit(); ++i)
    {
        setProgress ((double) i / (double) generators.size());
        root.addChild (generators[i]->createRootItem (rootDirectory));
    }

    root.sortChildren();
    return root;
}

bool MarkdownDatabaseHolder::rebuildDatabase()
{
    const auto isCached = usesCachedData();
    const auto directory = isCached ? getCacheDirectory() : getRootDirectory();
    setProgress (0.0);

    // Aside, since others show the present one.
    const auto version = isCached ? DocumentationCache::getVersionOfFiles (directory) : juce::String();
    const auto content = isCached ? getCache()->getContentTree() : juce::ValueTree();
    const auto next = std::make_shared<const MarkdownDataBase> (content.isValid() ? MarkdownDataBase::Item::fromValueTree (content)
                                                                                  : generateItems (directory), directory);
    setProgress (0.5);

    if (juce::Thread::currentThreadShouldExit())
        return false;

    const juce::MessageManagerLock lock (juce::Thread::getCurrentThread());

    if (! lock.lockWasGained())
        return false;

    {
        const juce::SpinLock::ScopedLockType sl (databaseLock);
        database = next;
    }

    cacheVersion = version;

    cacheMissing = isCached && ! content.isValid() && ! directory.getChildFile (DocumentationCache::contentFileName).existsAsFile();

    contentProcessors.call ([this] (MarkdownContentProcessor& processor)
    {
        processor.clearResolvers();
        installResolvers (processor);
        processor.resolversChanged();
    });

    listeners.call ([] (DatabaseListener& listener) { listener.databaseWasRebuild(); });
    setProgress (1.0);
    return true;
}

void MarkdownDatabaseHolder::followCacheFiles()
{
    if (cacheVersion.isNotEmpty() && cacheVersion != DocumentationCache::getVersionOfFiles (getCacheDirectory()))
        rebuildDatabase();
}

void MarkdownDatabaseHolder::setForceCachedData (bool shouldUseCache)
{
    if (std::exchange (forceCachedData, shouldUseCache) != shouldUseCache)
        rebuildDatabase();
}

void MarkdownDatabaseHolder::addContentProcessor (MarkdownContentProcessor& processor)
{
    contentProcessors.add (&processor);
    processor.clearResolvers();
    installResolvers (processor);
}

void MarkdownDatabaseHolder::removeContentProcessor (MarkdownContentProcessor* processor)
{
    contentProcessors.remove (processor);
}

} // namespace orva
