#pragma once

#include "codec/OlacArchiver.h"
#include "ui/dialogs/DialogWindowWithBackgroundThread.h"

namespace orva
{

/** Installs the samples of a downloaded archive (".or1") into a folder, which the instrument then uses. */
class SampleDataImporter : public DialogWindowWithBackgroundThread,
                           private olac::OlacArchiver::Listener
{
public:
    SampleDataImporter (MainController&, const juce::File& archive, const juce::File& targetFolder);
    ~SampleDataImporter() override;

    /** Asks for both files, then shows the dialog over the window that this component is in. One that is open there comes to the front instead. */
    static void open (juce::Component& inWindow, MainController&, std::function<void()> onInstalled);

private:
    bool canStartTask() override;
    void runTask() override;
    void taskFinished() override;
    juce::String getProblem() const;

    void onStatus (const juce::String& message) override            { progress = fileProgress; showStatusMessage (message); }
    void onVerbose (const juce::String&) override                   { progress = fileProgress; }
    void onCriticalError (const juce::String& message) override     { criticalError = message; showStatusMessage (message); }

    MainController& controller;
    juce::FilenameComponent *archiveChooser = nullptr, *folderChooser = nullptr;

    // Of the task
    olac::OlacArchiver::ExtractData job;
    double fileProgress = 0.0, partProgress = 0.0, totalProgress = 0.0;
    bool hasExtracted = false;
    juce::String criticalError;

    std::function<void()> onInstalled;
};

} // namespace orva
