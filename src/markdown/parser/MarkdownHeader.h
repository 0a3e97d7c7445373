#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

class MarkdownIterator;

/** The header of a page, between two lines "---" at its start. */
struct MarkdownHeader
{
    struct Entry
    {
        juce::String key;
        juce::StringArray values;
    };

    /** Reads the lines at the start of a text, if it has any. Throws a message at a fault. */
    void read (MarkdownIterator&);

    juce::StringArray getValues (const juce::String& key) const;

    /** The first one, or an empty text */
    juce::String getValue (const juce::String& key) const   { return getValues (key)[0]; }

    /** The page's title */
    juce::String getFirstKeyword() const                    { return getValue ("keywords"); }

    juce::Array<Entry> entries;
};

} // namespace orva
