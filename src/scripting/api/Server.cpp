#include "scripting/api/Server.h"
#include <deque>
#include "base/checked/CheckedInput.h"
#include "base/network/ConnectionProbe.h"
#include "base/threads/RunGuarded.h"
#include "base/variables/SharedProperties.h"
#include "core/controller/MainController.h"
#include "scripting/objects/ScriptDownloadObject.h"
#include "scripting/objects/ScriptFile.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingApi
{

using ScriptingObjects::ScriptDownloadObject;

enum Status
{
    noConnection = 0,
    ok = 200,
    authenticationFail = 403,
    notFound = 404,
    serverError = 500
};

//==============================================================================
class Server::WebThread : public juce::Thread
{
public:
    struct Request
    {
        HttpRequest request;
        WeakCallbackHolder callback;
    };

    explicit WebThread (MainController& c) : juce::Thread ("Server Thread"), controller (c) {}

    ~WebThread() override
    {
        signalThreadShouldExit();
        client.stop();
        stopThread (-1);
    }

    void add (Request request)
    {
        {
            const juce::ScopedLock l (lock);
            requests.push_back (std::move (request));
        }

        notify();
    }

    /** Returns the download of that address, which may be an older one. */
    ScriptDownloadObject::Ptr add (ScriptDownloadObject::Ptr download)
    {
        {
            const juce::ScopedLock l (lock);

            for (auto& existing : downloads)
                if (existing->getUrl() == download->getUrl())
                    return existing;

            downloads.push_back (download);
        }

        notify();
        return download;
    }

    std::vector<ScriptDownloadObject::Ptr> getDownloads() const
    {
        const juce::ScopedLock l (lock);
        return downloads;
    }

private:
    void run() override
    {
        while (! threadShouldExit())
        {
            if (controller.getKillStateHandler().getState() == KillStateHandler::State::ShutDown)
            {
                wait (200);
                continue;
            }

            runGuarded ([this] { updateDownloads(); });

            while (const auto request = takeRequest())
                runGuarded ([&] { answer (*request); });

            wait (500);
        }
    }

    /** One runs at a time, in the order of the list. */
    void updateDownloads()
    {
        auto isFree = true;

        for (auto& download : getDownloads())
        {
            download->update (isFree);
            isFree = isFree && ! download->isConnected();
        }
    }

    std::optional<Request> takeRequest()
    {
        const juce::ScopedLock l (lock);

        if (requests.empty() || threadShouldExit())
            return {};

        auto request = std::move (requests.front());
        requests.pop_front();
        return request;
    }

    void answer (const Request& request)
    {
        juce::String text;
        const auto answer = client.fetchText (request.request, text);

        if (threadShouldExit())
            return;

        auto status = answer.status;
        juce::var content;
        auto result = juce::Result::ok();

        if (status == noConnection)
            content = new juce::DynamicObject();
        else if (! answer.isComplete)
            result = juce::Result::fail (answer.error);
        else
            result = checked::parseJson (text, content);

        if (result.failed())
        {
            status = serverError;
            content = new juce::DynamicObject();
            content.getDynamicObject()->setProperty ("error", result.getErrorMessage());
        }

        const juce::var arguments[] { status, content };
        request.callback.call (arguments);
    }

    MainController& controller;
    HttpClient client;
    juce::CriticalSection lock;         // for both lists
    std::deque<Request> requests;
    std::vector<ScriptDownloadObject::Ptr> downloads;
};

//==============================================================================
Server::Server (ProcessorWithScriptingContent* p)
    : ScriptingObject (p, p->asProcessor()), ApiClass (5), thread (std::make_unique<WebThread> (*p->getController()))
{
    addConstant ("StatusNoConnection", noConnection);
    addConstant ("StatusOK", ok);
    addConstant ("StatusNotFound", notFound);
    addConstant ("StatusServerError", serverError);
    addConstant ("StatusAuthenticationFail", authenticationFail);

    addFunction ("setBaseURL", api<&Server::setBaseURL>);
    addFunction ("callWithPOST", api<&Server::callWithPOST>);
    addFunction ("callWithGET", api<&Server::callWithGET>);
    addFunction ("setHttpHeader", api<&Server::setHttpHeader>);
    addFunction ("downloadFile", api<&Server::downloadFile>);
    addFunction ("getPendingDownloads", api<&Server::getPendingDownloads>);
    addFunction ("isOnline", api<&Server::isOnline>);
}

Server::~Server() = default;

void Server::setBaseURL (const juce::String& address)
{
    {
        const juce::ScopedLock l (settingsLock);
        baseAddress = juce::URL (address);
    }

    thread->startThread();
}

void Server::setHttpHeader (const juce::String& lines)
{
    const juce::ScopedLock l (settingsLock);
    extraHeader = lines;
}

juce::URL Server::getAddress (const juce::String& subAddress, const juce::var& parameters) const
{
    const juce::ScopedLock l (settingsLock);
    auto address = baseAddress.getChildURL (subAddress);

    if (auto* object = parameters.getDynamicObject())
        for (auto& parameter : SharedProperties (*object).copy())
            address = address.withParameter (parameter.name.toString(), parameter.value.toString());

    return address;
}

void Server::addRequest (bool isPost, const juce::String& subAddress, const juce::var& parameters, const juce::var& callback)
{
    WeakCallbackHolder holder (getScriptProcessor(), callback, 2);

    if (! holder.isCallable())
        return;

    holder.setHighPriority();
    holder.holdStrongReference();

    const auto address = getAddress (subAddress, parameters);
    auto request = isPost ? HttpRequest::post (address) : HttpRequest::get (address);
    request.connectMilliseconds = 3000;

    {
        const juce::ScopedLock l (settingsLock);
        request.headers = extraHeader;
    }

    thread->add ({ std::move (request), std::move (holder) });
}

juce::var Server::downloadFile (const juce::String& subAddress, const juce::var& parameters, const juce::var& targetFile, const juce::var& callback)
{
    const auto* target = ScriptingObjects::getFileObject (targetFile);

    if (target == nullptr || target->isDirectory())
    {
        reportObjectError ([=] { return target == nullptr ? "target file is not a file object" : "target file is a directory"; });
        return {};
    }

    // What a server sends must never run as a part of the host.
    if (target->file.hasFileExtension ("so;dylib;dll"))
    {
        reportObjectError ([] { return "native libraries can't be downloaded"; });
        return {};
    }

    const auto address = getAddress (subAddress, parameters);

    if (address.isEmpty())
        return {};

    return thread->add (new ScriptDownloadObject (getScriptProcessor(), address, target->file, callback)).get();
}

juce::var Server::getPendingDownloads() const
{
    juce::Array<juce::var> downloads;

    for (auto& download : thread->getDownloads())
        downloads.add (download.get());

    return downloads;
}

bool Server::isOnline() const
{
    auto* script = getScriptProcessor()->asJavascriptProcessor();
    auto* engine = script != nullptr ? script->getScriptEngine() : nullptr;

    if (engine == nullptr || getScriptProcessor()->getController()->getKillStateHandler().getCurrentThread() == KillStateHandler::TargetThread::AudioThread)
        return false;

    const auto start = juce::Time::getMillisecondCounter();
    HttpClient client;
    const auto isReachable = ConnectionProbe::isAnyReachable (client, ConnectionProbe::getScriptAddresses(), [engine] { return ! engine->isStopping(); });

    engine->extendTimeout (static_cast<int> (juce::Time::getMillisecondCounter() - start));
    return isReachable;
}

} // namespace orva::ScriptingApi
