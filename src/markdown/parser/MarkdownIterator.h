#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Reads the text of a page, character by character. */
class MarkdownIterator
{
public:
    explicit MarkdownIterator (const juce::String& textToRead) : text (textToRead), position (text.getCharPointer()) {}

    MarkdownIterator (const MarkdownIterator&) = default;
    MarkdownIterator& operator= (const MarkdownIterator&) = default;

    /** 0 at the end */
    juce::juce_wchar peek() const noexcept          { return *position; }
    juce::juce_wchar next() noexcept                { return position.isEmpty() ? 0 : position.getAndAdvance(); }
    bool isAtEnd() const noexcept                   { return position.isEmpty(); }

    bool startsWith (const char* prefix) const noexcept;

    /** Reads a character only when it is this one. */
    bool advanceIfNextIs (juce::juce_wchar) noexcept;

    /** Reads a character, or throws a message when it is another one. The end of the text counts as any character. */
    void match (juce::juce_wchar expected);

    static bool isDigit (juce::juce_wchar character) noexcept   { return character >= '0' && character <= '9'; }

    /** Whether the line that begins here goes on with the paragraph before it. */
    bool continuesText() const noexcept;

    /** "-6 dB" begins no list. */
    bool isAtMinus() const noexcept;

    /** Reads up to and including a character, which the result leaves out. False when the text ends before. */
    bool readUntil (juce::juce_wchar end, juce::String& result);

    /** Reads what stands between the brackets of a link, after the first one. It may go on in the next line, but not in another block. False, and
        nothing is read, when the text has no such end. */
    bool readLinkText (juce::String& result);

    /** Reads the "(target)" that follows. It ends on its line, and may have other parentheses in pairs. */
    bool readLinkTarget (juce::String& result);

    /** The same where a target has to follow, which may end on a later line: throws a message when there is none. False when the text ends before. */
    bool matchTarget (juce::String& result);

    void skipWhitespace() noexcept                  { position = position.findEndOfWhitespace(); }

    /** The bytes from here on, for readers that copy them. */
    const char* getAddress() const noexcept         { return position.getAddress(); }

private:
    juce::String text;      // shared with the caller, so the position stays valid in copies
    juce::String::CharPointerType position;
    const char* targetsMissingBefore = nullptr;     // or a long line would be searched again and again
};

} // namespace orva
