#include "markdown/elements/ActionButton.h"
#include "markdown/elements/CodeBlock.h"
#include "markdown/elements/Comment.h"
#include "markdown/elements/Headline.h"
#include "markdown/elements/ImageElement.h"
#include "markdown/elements/Lists.h"
#include "markdown/elements/MarkdownTable.h"
#include "markdown/elements/TextBlock.h"
#include "markdown/parser/TextReader.h"

// The first character of a line decides what it begins.

namespace orva
{

/** A dash and the like, and one blank after it */
static void skipMarker (MarkdownIterator& it)
{
    it.next();
    it.advanceIfNextIs (' ');
}

MarkdownParser::TextReader MarkdownParser::startText()
{
    return { it, styleData };
}

void MarkdownParser::parseBlock()
{
    switch (const auto first = it.peek())
    {
        case '\n':  it.next(); return;
        case '#':   return parseHeadline();
        case '>':   return parseComment();
        case '|':   return parseTable();

        case '-':
            if (it.isAtMinus())
                break;

            return parseBulletList();

        case '$':
            if (! it.startsWith ("$["))
                break;

            return parseActionButton();

        case '!':
            if (! it.startsWith ("!["))
                break;

            elements.add (parseImage().release());
            return;

        case '`':
            if (it.startsWith ("```"))
                return parseCodeBlock();

            break;

        default:
            if (first != '0' && Iterator::isDigit (first))
                return parseEnumerationList();
    }

    parseTextBlock();
}

//==============================================================================
void MarkdownParser::addTitle()
{
    const auto title = header.getFirstKeyword();

    if (title.isEmpty())
        return;

    juce::AttributedString text;
    text.append (title, styleData.getBoldFont().withHeight (styleData.fontSize * 1.5f + 21.0f), styleData.headlineColour);
    elements.add (new Headline (*this, 1, header.getValue ("icon"), text, {}, true));
}

void MarkdownParser::parseHeadline()
{
    auto numSigns = 0;

    while (it.advanceIfNextIs ('#'))
        ++numSigns;

    auto text = startText();
    text.setColour (juce::Colour (0xff90ffb1));
    text.setFont (styleData.getBoldFont().withHeight (numSigns <= 3 ? styleData.fontSize * 1.5f + 7.0f * (float) (3 - numSigns)
                                                                    : styleData.fontSize * 1.2f));
    it.skipWhitespace();
    juce::String icon;

    if (it.advanceIfNextIs ('!'))
    {
        juce::String name;
        it.match ('[');
        it.readUntil (']', name);
        it.matchTarget (icon);
        it.advanceIfNextIs (' ');
    }

    text.parseText();
    elements.add (new Headline (*this, juce::jmin (4, numSigns), icon, text.getText(), text.getLinks(), elements.isEmpty()));
}

void MarkdownParser::parseTextBlock()
{
    auto text = startText();
    text.setColour (styleData.textColour.withAlpha ((juce::uint8) 0xcc));

    text.parseText();

    while (it.continuesText())
        text.parseNextLine();

    elements.add (new TextBlock (*this, text.getText(), text.getLinks()));
}

std::unique_ptr<MarkdownParser::ImageElement> MarkdownParser::parseImage()
{
    juce::String name, target;
    it.match ('!');
    it.match ('[');

    if (! it.readUntil (']', name))
        throw juce::String ("Image without ]: ") + name.substring (0, 20);

    if (! it.matchTarget (target))
        throw juce::String ("Image without ): ") + target.substring (0, 20);

    return std::make_unique<ImageElement> (*this, name, MarkdownLink ({}, target));
}

void MarkdownParser::parseActionButton()
{
    juce::String text, link;
    it.match ('$');
    it.match ('[');

    if (it.readUntil (']', text))
        it.matchTarget (link);

    elements.add (new ActionButton (*this, text, link));
}

//==============================================================================
void MarkdownParser::parseBulletList()
{
    std::vector<BulletPointList::Row> rows;

    while (it.peek() == '-' && ! it.isAtMinus())
    {
        skipMarker (it);
        auto text = startText();
        text.parseText();
        rows.push_back ({ text.getText(), text.getLinks(), {} });
    }

    elements.add (new BulletPointList (*this, std::move (rows)));
}

void MarkdownParser::parseEnumerationList()
{
    std::vector<BulletPointList::Row> rows;

    while (Iterator::isDigit (it.peek()))
    {
        const auto lineStart = it;

        while (Iterator::isDigit (it.peek()))
            it.next();

        const auto hasPoint = it.advanceIfNextIs ('.');

        if (! hasPoint || Iterator::isDigit (it.peek()))
        {
            it = lineStart;     // a sentence, such as "20 years ago" or "1.5 dB louder"
            break;
        }

        it.advanceIfNextIs (' ');
        auto text = startText();

        text.parseText();

        while (it.continuesText())
            text.parseNextLine();

        rows.push_back ({ text.getText(), text.getLinks(), {} });
    }

    if (rows.empty())
        parseTextBlock();
    else
        elements.add (new EnumerationList (*this, std::move (rows)));
}

void MarkdownParser::parseComment()
{
    skipMarker (it);
    auto text = startText();
    text.parseText();
    elements.add (new Comment (*this, text.getText(), text.getLinks()));
}

void MarkdownParser::parseCodeBlock()
{
    for (int i = 0; i < 3; ++i)
        it.match ('`');

    auto* start = it.getAddress();

    while (! it.startsWith ("```"))
        if (it.next() == 0)
            throw juce::String ("end tag ``` missing");

    auto code = juce::String::fromUTF8 (start, (int) (it.getAddress() - start));

    for (int i = 0; i < 3; ++i)
        it.next();

    const auto syntax = CodeBlock::takeSyntaxType (code);
    elements.add (new CodeBlock (*this, syntax, code.trim()));
}

//==============================================================================
// Tables: a row of titles, a row of widths, and the others. Each begins with a bar; that at its end may be left out.

static void skipBlanks (MarkdownIterator& it)
{
    while (it.peek() == ' ' || it.peek() == '\t')
        it.next();
}

static bool isAtLineEnd (const MarkdownIterator& it) noexcept
{
    return it.isAtEnd() || it.peek() == '\n' || it.peek() == '\r';
}

/** Text like "---" is a share of the width, ":200" a number of pixels. Other colons, as in ":---:", say nothing here. */
static int readColumnWidth (const juce::String& text)
{
    if (const auto pixels = text.fromFirstOccurrenceOf (":", false, false).getIntValue(); pixels > 0)
        return MarkdownParser::MarkdownTable::absoluteWidth + juce::jmin (10000, pixels);

    if (! text.containsOnly ("-=_ :"))
        throw "Table lines illegal text: " + text;

    return juce::jmin (10000, text.trim().length());
}

static std::vector<int> readColumnWidths (MarkdownIterator& it)
{
    std::vector<int> widths;
    juce::String line;
    const auto isLastLine = ! it.readUntil ('\n', line);
    const auto columns = juce::StringArray::fromTokens (line.trim(), "|", "");

    for (const auto& column : columns)
        if (const auto width = readColumnWidth (column); width != 0)
            widths.push_back (width);

    if (isLastLine || it.isAtEnd())
        throw juce::String ("No table rows defined");

    return widths;
}

void MarkdownParser::parseTable()
{
    const auto readRow = [this] (const juce::Font& font)
    {
        MarkdownTable::Row row;
        it.match ('|');

        for (skipBlanks (it); ! isAtLineEnd (it); skipBlanks (it))
        {
            MarkdownTable::Cell cell;
            auto text = startText();
            text.setFont (font);

            if (it.startsWith ("!["))
                cell.imageLink = parseImage()->getLink();

            const auto end = text.parseText (true);

            if (! cell.imageLink.isValid() || ! text.isBlank())
            {
                cell.content = text.getText();
                cell.cellLinks = text.getLinks();
            }

            row.cells.push_back (std::move (cell));

            if (end == TextReader::End::line)
                return row;
        }

        it.next();
        return row;
    };

    auto header = readRow (styleData.getBoldFont());

    if (it.isAtEnd())
        throw juce::String ("Table lines needed");

    auto widths = readColumnWidths (it);
    std::vector<MarkdownTable::Row> rows;

    while (it.peek() == '|')
        rows.push_back (readRow (styleData.getFont()));

    elements.add (new MarkdownTable (*this, std::move (header), std::move (widths), std::move (rows)));
}

} // namespace orva
