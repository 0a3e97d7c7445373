#pragma once

#include <juce_core/juce_core.h>

namespace host
{

/** JUCE takes the bytes of arguments for characters, so paths with umlauts lead nowhere. */
inline juce::ArgumentList readCommandLine (int argc, char** argv)
{
    juce::StringArray arguments;

    for (int i = 1; i < argc; ++i)
        arguments.add (juce::CharPointer_UTF8 (argv[i]));

    return { juce::CharPointer_UTF8 (argv[0]), arguments };
}

} // namespace host
