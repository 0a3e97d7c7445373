#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva::ScriptingApi
{

class DownloadQueue;

/** "Server": the script's web server. Requests are sent one after the other on a thread of their own, and the script gets each answer in
    a function. Downloads have another thread. */
class Server : public ScriptingObject,
               public ApiClass
{
public:
    explicit Server (ProcessorWithScriptingContent*);

    /** Stops everything at once. */
    ~Server() override;

    juce::Identifier getObjectName() const override     { return "Server"; }

    /** Nothing is sent before this. */
    void setBaseURL (const juce::String& address);

    /** For requests that follow, but not for downloads. */
    void setHttpHeader (const juce::String& lines);

    /** The function gets the status and the answer: an object or an array. */
    void callWithPOST (const juce::String& subAddress, const juce::var& parameters, const juce::var& callback)    { addRequest (true, subAddress, parameters, callback); }
    void callWithGET (const juce::String& subAddress, const juce::var& parameters, const juce::var& callback)     { addRequest (false, subAddress, parameters, callback); }

    /** The object that follows the download; the same one for the same address and file. It begins anew if it has failed or was stopped. */
    juce::var downloadFile (const juce::String& subAddress, const juce::var& parameters, const juce::var& targetFile, const juce::var& callback);

    /** Also those that have ended. */
    juce::var getPendingDownloads() const;

    /** Asks two well-known addresses, which may take four seconds. */
    bool isOnline() const;

private:
    class RequestThread;

    void addRequest (bool isPost, const juce::String& subAddress, const juce::var& parameters, const juce::var& callback);
    juce::URL getAddress (const juce::String& subAddress, const juce::var& parameters) const;

    const std::unique_ptr<RequestThread> requests;
    const std::unique_ptr<DownloadQueue> downloads;
    juce::CriticalSection settingsLock;     // scripts run on several threads
    juce::URL baseAddress;
    juce::String extraHeader;
};

} // namespace orva::ScriptingApi
