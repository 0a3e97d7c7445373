#include "base/network/Connection.h"

namespace orva
{

juce::StringArray connection::probeAddresses { "http://www.wikipedia.org", "http://www.debian.org", "http://www.mozilla.org",
                                               "https://www.wikipedia.org", "https://www.debian.org", "https://www.mozilla.org" };

bool connection::isOnline (HttpClient& client)
{
    for (const auto& address : probeAddresses)
    {
        HttpRequest request;
        request.address = address;
        request.connectMilliseconds = 2000;
        request.stallSeconds = 2;

        HttpClient::Receiver receiver;
        receiver.answerBegins = [] (const HttpAnswer&) { return false; };       // that is enough

        if (client.send (request, receiver).status > 0)
            return true;

        if (client.isStopped())
            break;
    }

    return false;
}

} // namespace orva
