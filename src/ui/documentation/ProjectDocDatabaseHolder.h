#pragma once

#include "markdown/database/MarkdownDatabaseHolder.h"
#include "markdown/updates/DocServerUpdate.h"

namespace orva
{

/** The documentation of the instrument, from cache files in its application-data folder. They may come from a server. The controller makes it on
    first use: see MainController::getProjectDocHolder. */
class ProjectDocDatabaseHolder : public MarkdownDatabaseHolder
{
public:
    ProjectDocDatabaseHolder();

    /** Ends an update. */
    ~ProjectDocDatabaseHolder() override;

    juce::File getCacheDirectory() const override;
    juce::File getRootDirectory() const override        { return getCacheDirectory(); }
    juce::URL getBaseURL() const override;
    bool usesCachedData() const override                { return true; }

    std::vector<std::unique_ptr<MarkdownDataBase::ItemGeneratorBase>> createItemGenerators() override     { return {}; }
    void installResolvers (MarkdownContentProcessor&) override;

    /** The server of the documentation. A new one is asked at once for newer files, which nobody sees but for the pages that change;
        the same one again when it hasn't answered the last time. */
    void setDocumentationSources (const juce::URL& newBaseURL);

private:
    class BackgroundUpdate;

    mutable juce::CriticalSection urlLock;
    juce::URL baseURL;
    std::unique_ptr<BackgroundUpdate> update;
};

} // namespace orva
