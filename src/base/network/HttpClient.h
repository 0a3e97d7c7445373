#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <juce_core/juce_core.h>

namespace orva
{

struct HttpRequest
{
    /** Parameters of the address go into its query, or into the body of a POST as forms send them. */
    static HttpRequest get (const juce::URL&);
    static HttpRequest post (const juce::URL&);

    juce::String address;                       // http or https
    std::optional<juce::String> formData;       // makes it a POST
    juce::String headers;                       // one a line; only for this server
    juce::int64 firstByte = 0;                  // asks for the rest of a file,
    juce::String version {};                    // if it is still this one, else for the whole; see HttpAnswer
    juce::int64 longestUnannounced = 1 << 30;   // of a body whose length the server doesn't say: there are endless ones
    int connectMilliseconds = 30000;
    int stallSeconds = 30;                      // gives up when no byte comes or goes for so long

    /** The next request after an answer that names another address. None when it would leave https for http, or the web. */
    std::optional<HttpRequest> redirect (int status, const juce::String& newAddress) const;
};

struct HttpAnswer
{
    int status = 0;                     // 0 when nobody answered
    bool isComplete = false;            // the whole body has come
    juce::int64 length = -1;            // of the body, when the server says it
    juce::int64 rangeStart = -1;        // of "Content-Range"
    juce::int64 rangeTotal = -1;
    juce::String tag;                   // "ETag"
    juce::String lastModified, date;    // as the server writes them
    juce::String error;                 // empty when complete

    /** Names these very bytes, so that the rest of them can be asked for later: the tag, or the date of a file that hasn't just changed.
        Empty when neither does. */
    juce::String getVersion() const;

    /** False when it is the rest of another version, whatever was asked for. */
    bool mayBelongTo (const juce::String& version) const;
};

/** Sends requests, one after the other, on the thread that asks for them. Another thread can stop it within a millisecond,
    also while a name is looked up or a server is silent. */
class HttpClient
{
public:
    /** Called by `send`, on its thread. The request ends when one of them answers false. */
    struct Receiver
    {
        std::function<bool (const HttpAnswer&)> answerBegins;       // with the first piece of the body, or at the end of an empty one
        std::function<bool (const void*, size_t)> receive;
        std::function<bool()> shouldContinue;                       // asked every 50 ms; optional
    };

    HttpClient() = default;
    ~HttpClient();

    /** Follows up to five redirects. */
    HttpAnswer send (const HttpRequest&, const Receiver& = {});

    /** Also reads the whole body. One that is longer than 64 MB is incomplete. */
    HttpAnswer fetchText (const HttpRequest&, juce::String& body);

    /** Any thread: ends the present request and all later ones. */
    void stop() noexcept;
    bool isStopped() const noexcept         { return stopped; }

private:
    struct Transfer;
    int perform (Transfer&);        // returns libcurl's result

    std::atomic<void*> multi { nullptr };       // made by the first request; keeps the connection for the next one
    std::atomic<bool> stopped { false };

    JUCE_DECLARE_NON_COPYABLE (HttpClient)
};

} // namespace orva
