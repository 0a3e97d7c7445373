#pragma once

#include "markdown/database/DatabaseCrawler.h"
#include "markdown/updates/DocServerUpdate.h"
#include "ui/dialogs/DialogWindowWithBackgroundThread.h"
#include "ui/documentation/MarkdownPreview.h"

namespace orva
{

/** The dialog that brings a documentation up to date: from its files, or from its server. It also writes the web site. */
class DocUpdater : public DialogWindowWithBackgroundThread,
                   private DatabaseCrawler::Logger
{
public:
    enum Action { UpdateLocalCache, UpdateFromServer, CreateHtml };

    DocUpdater (MainController&, MarkdownDatabaseHolder&, bool editingEnabled);
    ~DocUpdater() override;

    /** Over the window that shows the documentation. */
    static void show (MarkdownPreview&);

private:
    struct Job
    {
        int action = 0;
        juce::String baseURL;
        juce::File target;
    };

    bool canStartTask() override;
    void runTask() override;
    void taskFinished() override;
    void logMessage (const juce::String&) override;

    void updateLocalCache();

    MainController& controller;
    MarkdownDatabaseHolder& holder;
    juce::FilenameComponent* targetChooser = nullptr;
    DocServerUpdate serverUpdate;
    Job job;                            // what the dialog said when the task began
    int updateResult = 0;
    juce::Result cacheResult { juce::Result::ok() };
    juce::StringArray faults;           // of the pages
};

} // namespace orva
