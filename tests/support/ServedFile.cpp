#include "tests/support/ServedFile.h"

/** A test may change the file once it has got all of it, which is before the server is done. */
void ServedFile::answer (const LocalServer::Request& request, LocalServer::Connection& connection) const
{
    ServedFile (*this).send (request, connection);
}

void ServedFile::send (const LocalServer::Request& request, LocalServer::Connection& connection) const
{
    const auto size = content.length();
    const auto isSame = ! comparesVersions || version.contains (request.getHeader ("If-Range"));
    const auto start = isSame ? request.getHeader ("Range").fromFirstOccurrenceOf ("=", false, false).getIntValue() : 0;

    if (start > 0 && start >= size)
        return connection.answer (416, "", "Content-Range: bytes */" + juce::String (size) + "\r\n");

    const auto end = start == 0 ? size : juce::jmin (size, start + longestRest);
    juce::String head;
    head << "HTTP/1.1 " << (start == 0 ? "200 OK\r\n" : "206 Partial Content\r\n") << "Connection: close\r\n" << version;

    if (start > 0)
        head << "Content-Range: bytes " << start << "-" << end - 1 << "/" << size << "\r\n";

    if (saysLength)
        head << "Content-Length: " << end - start << "\r\n\r\n";
    else
        head << "Transfer-Encoding: chunked\r\n\r\n";

    connection.send (head);
    const auto last = cutAfter >= 0 ? juce::jmin (end, start + cutAfter) : end;

    for (auto position = start; position < last && connection.isOpen(); position += 8000)
    {
        const auto piece = content.substring (position, juce::jmin (last, position + 8000));
        connection.send (saysLength ? piece : juce::String::toHexString (piece.length()) + "\r\n" + piece + "\r\n");

        if (pause != nullptr)
            pause();
    }

    if (! saysLength && cutAfter < 0)
        connection.send ("0\r\n\r\n");
}
