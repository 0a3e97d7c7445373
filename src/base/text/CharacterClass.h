#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Letters, digits and case of Unicode characters, whatever the host's locale is. */
struct CharacterClass
{
    static bool isLetter (juce::juce_wchar) noexcept;
    static bool isLetterOrDigit (juce::juce_wchar) noexcept;
    static juce::juce_wchar toLowerCase (juce::juce_wchar) noexcept;
    static juce::String toLowerCase (const juce::String&);
    static juce::String toUpperCase (const juce::String&);

    /** In lower case, and with each accent joined to its letter: file names from other systems have them apart. */
    static juce::String toSearchText (const juce::String&);
};

} // namespace orva
