#pragma once

#include "tests/support/LocalServer.h"

/** A file of a LocalServer, answered as web servers do: whole, or the rest for those who have the beginning of the same version. */
struct ServedFile
{
    juce::String content;
    juce::String version {};            // a header with its line end, such as "ETag" or "Last-Modified"
    int cutAfter = -1;                  // of the body; then the connection ends
    int longestRest = 1 << 30;
    bool saysLength = true;
    bool comparesVersions = true;       // else it sends the rest of whatever it has
    std::function<void()> pause {};     // now and then

    void answer (const LocalServer::Request&, LocalServer::Connection&) const;

private:
    void send (const LocalServer::Request&, LocalServer::Connection&) const;
};
