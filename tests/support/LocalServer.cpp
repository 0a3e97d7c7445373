#include "tests/support/LocalServer.h"

#include <sys/socket.h>

juce::String LocalServer::Request::getHeader (const juce::String& name) const
{
    for (auto& line : juce::StringArray::fromLines (headers))
        if (line.startsWithIgnoreCase (name + ":"))
            return line.fromFirstOccurrenceOf (":", false, false).trim();

    return {};
}

//==============================================================================
void LocalServer::Connection::send (const void* data, size_t size)
{
    ::send (socket->getRawSocketHandle(), data, size, MSG_NOSIGNAL);       // the client may be gone already, which would end the test
}

void LocalServer::Connection::answer (int status, const juce::String& body, const juce::String& headers)
{
    send ("HTTP/1.1 " + juce::String (status) + " Status\r\nConnection: close\r\n" + headers
          + "Content-Length: " + juce::String (static_cast<int> (body.getNumBytesAsUTF8())) + "\r\n\r\n" + body);
}

bool LocalServer::Connection::isOpen() const
{
    char byte;
    const auto hasNews = socket->waitUntilReady (true, 0) == 1;
    return ! *stopped && ! (hasNews && socket->read (&byte, 1, false) <= 0);
}

void LocalServer::Connection::keepSilent()
{
    while (isOpen())
        juce::Thread::sleep (5);
}

//==============================================================================
LocalServer::LocalServer (Handler h) : handler (std::move (h))
{
    listener.createListener (0, "127.0.0.1");
    acceptor = std::thread ([this] { accept(); });
}

LocalServer::~LocalServer()
{
    stopped = true;
    acceptor.join();

    for (auto& connection : connections)
        connection.join();
}

void LocalServer::accept()
{
    while (! stopped)
    {
        if (listener.waitUntilReady (true, 20) != 1)
            continue;

        if (std::shared_ptr<juce::StreamingSocket> socket { listener.waitForNextConnection() })
            connections.emplace_back ([this, socket] { serve (*socket); });
    }
}

void LocalServer::serve (juce::StreamingSocket& socket)
{
    std::string text;
    size_t headEnd = std::string::npos;

    const auto readMore = [&]
    {
        char bytes[4096];
        const auto numRead = socket.waitUntilReady (true, 2000) == 1 ? socket.read (bytes, sizeof (bytes), false) : 0;
        text.append (bytes, static_cast<size_t> (juce::jmax (0, numRead)));
        return numRead > 0;
    };

    while ((headEnd = text.find ("\r\n\r\n")) == std::string::npos)
        if (! readMore())
            return;

    const auto head = juce::String (text.substr (0, headEnd));
    Request request;
    request.method = head.upToFirstOccurrenceOf (" ", false, false);
    request.path = head.fromFirstOccurrenceOf (" ", false, false).upToFirstOccurrenceOf (" ", false, false);
    request.headers = head.fromFirstOccurrenceOf ("\r\n", false, false);

    const auto bodyLength = static_cast<size_t> (request.getHeader ("Content-Length").getIntValue());

    while (text.size() < headEnd + 4 + bodyLength)
        if (! readMore())
            return;

    request.body = juce::String (text.substr (headEnd + 4));
    ++numRequests;

    Connection connection;
    connection.socket = &socket;
    connection.stopped = &stopped;
    handler (request, connection);
}
