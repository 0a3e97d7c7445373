#pragma once

#include <juce_core/juce_core.h>

/** Starts an instrument as the plug-in does, plays a note, draws its interface, and evaluates the expressions in the script of its interface. What
    scripts print goes to the output, and their errors to the error output. The folder holds the instrument's readable files, or what the build has made of
    them. Returns the program's exit code. */
int runInstrument (const juce::File& folder, const juce::StringArray& expressions);
