#include "base/network/ConnectionProbe.h"

namespace orva
{

static juce::CriticalSection replacementLock;
static juce::StringArray replacement;

void ConnectionProbe::replaceAddresses (const juce::StringArray& addresses)
{
    const juce::ScopedLock sl (replacementLock);
    replacement = addresses;
}

static juce::StringArray chooseAddresses (const juce::StringArray& real)
{
    const juce::ScopedLock sl (replacementLock);
    return replacement.isEmpty() ? real : replacement;
}

juce::StringArray ConnectionProbe::getScriptAddresses()
{
    return chooseAddresses ({ "http://connectivitycheck.gstatic.com/generate_204", "https://www.amazon.com" });
}

juce::StringArray ConnectionProbe::getDocumentationAddresses()
{
    return chooseAddresses ({ "http://www.wikipedia.org", "http://www.debian.org", "http://www.mozilla.org",
                              "https://www.wikipedia.org", "https://www.debian.org", "https://www.mozilla.org" });
}

bool ConnectionProbe::isAnyReachable (HttpClient& client, const juce::StringArray& addresses, std::function<bool()> shouldContinue)
{
    HttpClient::Receiver onlyHeaders;
    onlyHeaders.answerBegins = [] (const HttpAnswer&) { return false; };
    onlyHeaders.shouldContinue = std::move (shouldContinue);

    for (auto& address : addresses)
    {
        HttpRequest request;
        request.address = address;
        request.connectMilliseconds = 2000;
        request.stallSeconds = 2;

        if (client.send (request, onlyHeaders).status != 0)
            return true;
    }

    return false;
}

} // namespace orva
