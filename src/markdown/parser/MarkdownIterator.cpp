#include "markdown/parser/MarkdownIterator.h"

namespace orva
{

bool MarkdownIterator::startsWith (const char* prefix) const noexcept
{
    auto* bytes = position.getAddress();

    for (; *prefix != 0; ++prefix, ++bytes)
        if (*bytes != *prefix)
            return false;

    return true;
}

bool MarkdownIterator::advanceIfNextIs (juce::juce_wchar character) noexcept
{
    if (isAtEnd() || peek() != character)
        return false;

    ++position;
    return true;
}

void MarkdownIterator::match (juce::juce_wchar expected)
{
    const auto actual = next();

    if (actual == 0 || actual == expected)
        return;

    const juce::String before (text.getCharPointer(), position);
    const auto line = 1 + before.length() - before.removeCharacters ("\n").length();

    throw juce::String ("Line ") + juce::String (line) + " - Error at '" + juce::String (position, 20) + "': Expected: "
        + juce::String::charToString (expected) + ", Actual: " + juce::String::charToString (actual);
}

bool MarkdownIterator::readUntil (juce::juce_wchar end, juce::String& result)
{
    const auto start = position;

    while (! isAtEnd() && peek() != end)
        ++position;

    result = juce::String (start, position);
    return next() != 0;
}

bool MarkdownIterator::continuesText (juce::juce_wchar firstCharacter) noexcept
{
    const auto isDigit = firstCharacter >= '0' && firstCharacter <= '9';
    return firstCharacter != 0 && ! isDigit && ! juce::String ("\n!#->|").containsChar (firstCharacter);
}

bool MarkdownIterator::readLinkText (juce::String& result)
{
    for (auto end = position; ! end.isEmpty() && *end != '['; ++end)
    {
        if (*end == ']')
        {
            result = juce::String (position, end).replaceCharacter ('\n', ' ');
            position = ++end;
            return true;
        }

        if (*end == '\n' && ! continuesText (end[1]))
            break;
    }

    return false;
}

bool MarkdownIterator::readLinkTarget (juce::String& result)
{
    if (peek() != '(' || getAddress() < targetsMissingBefore)
        return false;

    const auto start = position + 1;
    auto end = start;

    while (! end.isEmpty() && *end != ')' && *end != '\n')
        ++end;

    if (*end != ')')
    {
        targetsMissingBefore = end.getAddress();
        return false;
    }

    result = juce::String (start, end);
    position = ++end;
    return true;
}

} // namespace orva
