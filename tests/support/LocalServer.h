#pragma once

#include <functional>
#include <thread>
#include <vector>
#include <juce_core/juce_core.h>

/** A web server on this machine whose answers a test writes byte by byte. Each connection has a thread of its own, so one may
    keep silent while others answer. */
class LocalServer
{
public:
    struct Request
    {
        juce::String method, path, headers, body;       // the path with its query
        juce::String getHeader (const juce::String& name) const;
    };

    class Connection
    {
    public:
        void send (const juce::String& text)                { send (text.toRawUTF8(), text.getNumBytesAsUTF8()); }
        void send (const void* data, size_t size);

        /** Head and body of a proper answer. */
        void answer (int status, const juce::String& body, const juce::String& headers = {});

        /** Until the client or the server goes. */
        void keepSilent();

        bool isOpen() const;

    private:
        friend class LocalServer;
        juce::StreamingSocket* socket = nullptr;
        std::atomic<bool>* stopped = nullptr;
    };

    using Handler = std::function<void (const Request&, Connection&)>;

    explicit LocalServer (Handler);
    ~LocalServer();

    juce::String getAddress() const                         { return "http://127.0.0.1:" + juce::String (listener.getBoundPort()); }
    int getNumRequests() const noexcept                     { return numRequests; }

private:
    void accept();
    void serve (juce::StreamingSocket&);

    const Handler handler;
    juce::StreamingSocket listener;
    std::atomic<bool> stopped { false };
    std::atomic<int> numRequests { 0 };
    std::vector<std::thread> connections;
    std::thread acceptor;
};
