#pragma once

#include <juce_core/juce_core.h>

namespace orva::webBrowser
{

/** Opens an address in the user's browser. Whatever the address holds, it reaches no shell as a command. */
void open (const juce::String& address);

/** Tests put their own function here. It gets the address with all that a shell could take for its own percent-encoded. */
extern std::function<void (const juce::String&)> launch;

} // namespace orva::webBrowser
