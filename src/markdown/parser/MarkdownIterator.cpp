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

static bool isMinus (juce::CharPointer_UTF8 text) noexcept  { return *text == '-' && MarkdownIterator::isDigit (text[1]); }

/** Whether a line with this beginning goes on with the text before it. */
static bool continuesTextAt (juce::CharPointer_UTF8 line) noexcept
{
    return isMinus (line) || (*line != 0 && ! MarkdownIterator::isDigit (*line) && ! juce::String ("\n!#->|").containsChar (*line));
}

bool MarkdownIterator::continuesText() const noexcept   { return continuesTextAt (position); }
bool MarkdownIterator::isAtMinus() const noexcept       { return isMinus (position); }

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

        if (*end == '\n' && ! continuesTextAt (end + 1))
            break;
    }

    return false;
}

/** The parenthesis that ends a target: the first one without a partner in it or, when there is none, the first. It is another character
    when the line has no such end. */
static juce::CharPointer_UTF8 findTargetEnd (juce::CharPointer_UTF8 start)
{
    static constexpr auto maxLength = 2000;     // or a line of unpaired ones would be read again and again

    auto firstEnd = start;

    while (! firstEnd.isEmpty() && *firstEnd != '\n' && *firstEnd != ')')
        ++firstEnd;

    auto depth = 0, length = 0;

    for (auto end = start; ! end.isEmpty() && *end != '\n' && length < maxLength; ++end, ++length)
    {
        if (*end == ')' && depth-- == 0)
            return end;

        if (*end == '(')
            ++depth;
    }

    return firstEnd;
}

bool MarkdownIterator::readLinkTarget (juce::String& result)
{
    if (peek() != '(' || getAddress() < targetsMissingBefore)
        return false;

    const auto start = position + 1;
    auto end = findTargetEnd (start);

    if (*end != ')')
    {
        targetsMissingBefore = end.getAddress();
        return false;
    }

    result = juce::String (start, end);
    position = ++end;
    return true;
}

bool MarkdownIterator::matchTarget (juce::String& result)
{
    if (readLinkTarget (result))
        return true;

    match ('(');
    return readUntil (')', result);
}

} // namespace orva
