#pragma once

#include <juce_core/juce_core.h>

namespace snex::jit
{

/** A place in a program that is right but does something else than its author may think. */
struct CompilerWarning
{
    /** "Line 3: ..." */
    juce::String toString() const       { return "Line " + juce::String (line) + ": " + message; }

    int line = 0;
    juce::String message;

    /** The bytes of the program that have to be replaced, and by what. Empty when it takes more than that. */
    juce::Range<int> text;
    juce::String replacement;
};

} // namespace snex::jit
