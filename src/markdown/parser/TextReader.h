#pragma once

#include "markdown/layout/StyledText.h"
#include "markdown/parser/MarkdownParser.h"

namespace orva
{

/** Reads text with its markup: **bold**, *italic*, `code` and [links](target). Two blanks break the line. */
class MarkdownParser::TextReader
{
public:
    TextReader (Iterator&, const MarkdownStyleData&);

    void setFont (const juce::Font& font)               { currentFont = font; }
    void setColour (juce::Colour colour)                { currentColour = colour; }

    enum class End { line, bar };

    /** Reads a line with its end. In a table, a bar outside of code ends the text as well. */
    End parseText (bool isInTable = false);

    /** Reads on in the next line of the same paragraph. */
    void parseNextLine();

    /** Call it when all is read. */
    juce::AttributedString getText()                    { text.removeLastBreaks(); return text.create(); }
    const juce::Array<HyperLink>& getLinks() const      { return links; }
    bool isBlank() const                                { return text.isBlank(); }

private:
    /** Several blanks at the start of a line are one line break, and nothing at the start of the text. */
    void skipIndent();

    void toggleBold();
    void toggleItalic();
    void toggleCode();
    void parseLink();

    Iterator& it;
    const MarkdownStyleData& styleData;

    bool isBold = false, isItalic = false, isCode = false;
    juce::Font currentFont;
    juce::Colour currentColour;
    StyledText text;
    juce::Array<HyperLink> links;
};

} // namespace orva
