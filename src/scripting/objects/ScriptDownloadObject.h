#pragma once

#include "base/network/FileDownload.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/processors/WeakCallbackHolder.h"

namespace orva::ScriptingObjects
{

/** One file that a script fetches from its server. The server starts it when no other one is running, and scripts may stop it and
    go on later: what has come stays in the file.

    The callback is called when the download begins, at the first news of its progress, and at its end. */
class ScriptDownloadObject : public ConstScriptingObject,
                             private FileDownload::Listener
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ScriptDownloadObject>;

    ScriptDownloadObject (ProcessorWithScriptingContent*, const juce::URL&, const juce::File& target, const juce::var& callback);
    ~ScriptDownloadObject() override;

    juce::Identifier getObjectName() const override     { return "Download"; }
    bool objectExists() const override                  { return true; }

    const juce::URL& getUrl() const noexcept            { return url; }

    //==============================================================================
    bool resume();
    bool stop();
    bool isRunning() const noexcept                     { return running; }
    double getProgress() const;
    juce::String getFullURL() const                     { return url.toString (false); }

    /** Nothing before the whole file has come. */
    juce::var getDownloadedTarget() const;

    /** Bytes in a second. */
    int getDownloadSpeed() const;

    //==============================================================================
    /** For the server's thread, again and again: does what the script has asked for. A download only begins when it may run. */
    void update (bool mayRun);

    /** Running, or waiting for the answer of the server. */
    bool isConnected() const noexcept                   { return transfer != nullptr && ! transfer->isFinished(); }

private:
    void start();
    void stopTransfer();
    bool takeFile();
    void releaseFile();
    void writeState (juce::int64 numDownloaded, juce::int64 numTotal, bool hasEnded, bool success);

    bool shouldAcceptDownload (const HttpAnswer&) override;
    void downloadProgressed (juce::int64 numBytes) override;
    void downloadFinished (const HttpAnswer&, bool success) override;

    const juce::URL url;
    const juce::File target;
    const juce::DynamicObject::Ptr data { new juce::DynamicObject() };      // what scripts see of the progress
    WeakCallbackHolder callback;

    std::atomic<bool> startRequested { true }, stopRequested { false }, running { false }, finished { false };

    // The transfer's thread only, while there is one
    juce::int64 existingBytes = 0, totalBytes = 0;
    juce::uint32 secondStart = 0;
    juce::int64 bytesAtSecondStart = 0;
    bool hasTold = false;

    std::atomic<juce::int64> bytesInSecond { 0 }, bytesInLastSecond { 0 };
    std::unique_ptr<FileDownload> transfer;             // the server's thread only
    bool hasFile = false;                               // the same
};

} // namespace orva::ScriptingObjects
