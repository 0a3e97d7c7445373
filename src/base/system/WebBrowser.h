#pragma once

#include <juce_core/juce_core.h>

namespace orva::webBrowser
{

/** Opens an address in the user's browser. Whatever the address holds, it reaches no shell as a command
    and starts no other program. */
void open (const juce::String& address);

/** Opens the folder of a file, or the nearest one that exists, in the user's file manager. juce::File::revealToUser runs what stands
    behind a "$" in the name of a folder. */
void reveal (const juce::File&);

/** Tests put their own function here. It gets the address with all that a shell could take for its own percent-encoded. */
extern std::function<void (const juce::String&)> launch;

} // namespace orva::webBrowser
