#pragma once

#include "base/network/HttpClient.h"

namespace orva
{

/** Finds out whether the computer is online, by asking well-known addresses one after the other. */
class ConnectionProbe
{
public:
    /** The addresses that scripts try, and those that the updater of the documentation tries. */
    static juce::StringArray getScriptAddresses();
    static juce::StringArray getDocumentationAddresses();

    /** In the place of both, for tests; none goes back to the real ones. */
    static void replaceAddresses (const juce::StringArray&);

    /** True when one of them answers, whatever it says. Waits up to two seconds for each, unless the client is stopped or the function
        says not to go on. */
    static bool isAnyReachable (HttpClient&, const juce::StringArray& addresses, std::function<bool()> shouldContinue = {});
};

} // namespace orva
