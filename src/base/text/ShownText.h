#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** What a window shows of a text that others may have written: it would be busy for minutes with a million letters. */
inline juce::String getShownPart (const juce::String& text)
{
    constexpr int mostLetters = 10000;
    return text.substring (0, mostLetters);
}

} // namespace orva
