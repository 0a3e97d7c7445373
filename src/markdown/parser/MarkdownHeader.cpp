#include "markdown/parser/MarkdownHeader.h"
#include "markdown/parser/MarkdownIterator.h"

namespace orva
{

static juce::StringArray readHeaderLines (MarkdownIterator& it)
{
    juce::StringArray lines;

    while (! it.isAtEnd() && ! it.startsWith ("---"))
    {
        juce::String line;
        it.readUntil ('\n', line);
        line = line.trim();

        if (line.isEmpty())
            break;

        lines.add (line);
    }

    return lines;
}

void MarkdownHeader::read (MarkdownIterator& it)
{
    if (! it.startsWith ("---"))
        return;

    for (int i = 0; i < 3; ++i)
        it.next();

    it.match ('\n');
    const auto lines = readHeaderLines (it);
    entries.clear();

    for (const auto& line : lines)
    {
        if (line.containsChar (':') && ! line.startsWithChar ('-'))
        {
            Entry entry { line.upToFirstOccurrenceOf (":", false, false).trim(), {} };

            if (const auto value = line.fromFirstOccurrenceOf (":", false, false).trim(); value.isNotEmpty())
                entry.values.add (value);

            entries.add (entry);
            continue;
        }

        const auto item = line.fromFirstOccurrenceOf ("-", false, false).trim();

        if (item.isEmpty())
            throw juce::String ("Error at YAML Header parsing: no value");

        if (entries.isEmpty())
            throw juce::String ("Error at YAML Header parsing: no item for list");

        entries.getReference (entries.size() - 1).values.add (item);
    }

    for (int i = 0; i < 3; ++i)
        it.match ('-');

    it.match ('\n');
}

juce::StringArray MarkdownHeader::getValues (const juce::String& key) const
{
    for (const auto& entry : entries)
        if (entry.key == key)
            return entry.values;

    return {};
}

} // namespace orva
