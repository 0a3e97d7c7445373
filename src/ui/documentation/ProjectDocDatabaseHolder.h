#pragma once

#include "markdown/database/MarkdownDatabaseHolder.h"
#include "markdown/updates/DocServerUpdate.h"

namespace orva
{

/** The documentation of the instrument: what it brings along, or cache files in its application-data folder, which may come from a server. The
    controller makes it on first use: see MainController::getProjectDocHolder. */
class ProjectDocDatabaseHolder : public MarkdownDatabaseHolder
{
public:
    /** @param ownDocuments     as MainController::getEmbeddedDocumentation; may be invalid */
    explicit ProjectDocDatabaseHolder (const juce::ValueTree& ownDocuments = {});

    /** Ends an update. */
    ~ProjectDocDatabaseHolder() override;

    juce::File getCacheDirectory() const override;
    juce::File getRootDirectory() const override        { return getCacheDirectory(); }
    juce::URL getBaseURL() const override;
    bool usesCachedData() const override                { return true; }
    std::shared_ptr<const DocumentationCache> getCache() const override;

    std::vector<std::unique_ptr<MarkdownDataBase::ItemGeneratorBase>> createItemGenerators() override     { return {}; }
    void installResolvers (MarkdownContentProcessor&) override;

    /** The server of the documentation. A new one is asked at once for newer files, which nobody sees but for the pages that change;
        the same one again when it hasn't answered the last time. */
    void setDocumentationSources (const juce::URL& newBaseURL);

private:
    class BackgroundUpdate;

    const std::shared_ptr<const DocumentationCache> ownPages;       // null without any
    mutable juce::CriticalSection urlLock;
    juce::URL baseURL;
    std::unique_ptr<BackgroundUpdate> update;
};

} // namespace orva
