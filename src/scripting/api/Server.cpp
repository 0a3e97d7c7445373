#include "scripting/api/Server.h"
#include <deque>
#include "base/checked/CheckedInput.h"
#include "base/network/ConnectionProbe.h"
#include "base/threads/RunGuarded.h"
#include "base/variables/SharedProperties.h"
#include "core/controller/MainController.h"
#include "scripting/api/DownloadQueue.h"
#include "scripting/api/FileSystem.h"
#include "scripting/engine/run/DeepValues.h"
#include "scripting/objects/ScriptFile.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingApi
{

enum Status
{
    noConnection = 0,
    ok = 200,
    authenticationFail = 403,
    notFound = 404,
    serverError = 500
};

//==============================================================================
class Server::RequestThread : public juce::Thread
{
public:
    struct Request
    {
        HttpRequest request;
        WeakCallbackHolder callback;
    };

    explicit RequestThread (MainController& c) : juce::Thread ("Server Thread"), controller (c) {}

    ~RequestThread() override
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

            while (const auto request = takeRequest())
                runGuarded ([&] { answer (*request); });

            wait (500);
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
    juce::CriticalSection lock;
    std::deque<Request> requests;
};

//==============================================================================
Server::Server (ProcessorWithScriptingContent* p)
    : ScriptingObject (p, p->asProcessor()), ApiClass (5), requests (std::make_unique<RequestThread> (*p->getController())), downloads (std::make_unique<DownloadQueue>())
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

    requests->startThread();
    downloads->start();
}

void Server::setHttpHeader (const juce::String& lines)
{
    const juce::ScopedLock l (settingsLock);
    extraHeader = lines;
}

static juce::String toParameter (const juce::var& value)
{
    return value.isArray() || value.isObject() ? script::toJson (value, 15, true) : value.toString();
}

juce::URL Server::getAddress (const juce::String& subAddress, const juce::var& parameters) const
{
    const juce::ScopedLock l (settingsLock);

    if (baseAddress.isEmpty())
        reportObjectError ([] { return "Nothing is sent before Server.setBaseURL has said where to"; });

    auto address = baseAddress.getChildURL (subAddress);

    if (auto* object = parameters.getDynamicObject())
        for (auto& parameter : SharedProperties (*object).copy())
            address = address.withParameter (parameter.name.toString(), toParameter (parameter.value));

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

    requests->add ({ std::move (request), std::move (holder) });
}

juce::var Server::downloadFile (const juce::String& subAddress, const juce::var& parameters, const juce::var& targetFile, const juce::var& callback)
{
    const auto* target = ScriptingObjects::getFileObject (targetFile);

    if (target == nullptr || target->isDirectory())
    {
        reportObjectError ([=] { return target == nullptr ? "target file is not a file object" : "target file is a directory"; });
        return {};
    }

    // A file from a server must never run as a part of the host.
    if (target->file.hasFileExtension ("so;dylib;dll"))
    {
        reportObjectError ([] { return "native libraries can't be downloaded"; });
        return {};
    }

    const auto address = getAddress (subAddress, parameters);

    if (address.isEmpty())
        return {};

    FileSystem::createFolderOf (*getScriptProcessor()->getController(), target->file);
    return downloads->add (getScriptProcessor(), address, target->file, callback).get();
}

juce::var Server::getPendingDownloads() const
{
    juce::Array<juce::var> list;

    for (auto& download : downloads->getDownloads())
        list.add (download.get());

    return list;
}

bool Server::isOnline() const
{
    auto* script = getScriptProcessor()->asJavascriptProcessor();
    auto* engine = script != nullptr ? script->getScriptEngine() : nullptr;

    if (engine == nullptr || getScriptProcessor()->getController()->getKillStateHandler().isOnAudioThread())
        return false;

    const auto start = juce::Time::getMillisecondCounter();
    HttpClient client;
    const auto isReachable = ConnectionProbe::isAnyReachable (client, ConnectionProbe::getScriptAddresses(), [engine] { return ! engine->isStopping(); });

    engine->extendTimeout (static_cast<int> (juce::Time::getMillisecondCounter() - start));
    return isReachable;
}

} // namespace orva::ScriptingApi
