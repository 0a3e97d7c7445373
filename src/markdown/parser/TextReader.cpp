#include "markdown/parser/TextReader.h"
#include "base/text/RenamedTypeface.h"

namespace orva
{

static bool isOxygen (const juce::Font& font)       { return font.getTypefaceName().startsWith ("Oxygen"); }
static bool isMonospaced (const juce::Font& font)   { return font.getTypefaceName().startsWith ("Source Code"); }

/** An asterisk between blanks, as in "2 * 3", stands for itself. */
static bool isBetweenBlanks (const char* lineStart, const char* position)
{
    const auto isBlank = [] (char c) { return (unsigned char) c <= ' '; };
    return (position == lineStart || isBlank (position[-1])) && isBlank (position[1]);
}

MarkdownParser::TextReader::TextReader (Iterator& iteratorToUse, const MarkdownStyleData& style)
    : it (iteratorToUse)
    , styleData (style)
    , currentFont (style.getFont())
    , currentColour (style.textColour)
{
}

MarkdownParser::TextReader::End MarkdownParser::TextReader::parseText (bool isInTable)
{
    if (text.getLength() == 0)
        skipIndent();

    auto* const lineStart = it.getAddress();
    auto* start = lineStart;            // of the plain text that is not in `text` yet
    const auto addTextBefore = [&] (const char* end) { text.append (start, (size_t) (end - start), currentFont, currentColour); };

    for (;;)
    {
        auto* position = it.getAddress();
        const auto character = it.next();

        switch (character)
        {
            case 0:
            case '\n':
            case '\r':
                addTextBefore (position);
                return End::line;

            case '|':
                if (! isInTable || isCode)
                    continue;

                addTextBefore (position);
                return End::bar;

            case ' ':
                if (! it.advanceIfNextIs (' '))
                    continue;

                addTextBefore (position);
                text.append ("\n", currentFont, currentColour);
                break;

            case '*':
                if (isCode || isBetweenBlanks (lineStart, position))
                    continue;

                addTextBefore (position);

                if (it.advanceIfNextIs ('*'))
                    toggleBold();
                else
                    toggleItalic();

                break;

            case '`':
                addTextBefore (position);
                toggleCode();
                break;

            case '[':
                if (isCode)
                    continue;

                addTextBefore (position);
                parseLink();
                break;

            default:
                continue;
        }

        start = it.getAddress();
    }
}

void MarkdownParser::TextReader::parseNextLine()
{
    skipIndent();

    if (! text.endsWithBlank())
        text.append (" ", currentFont, currentColour);

    parseText();
}

void MarkdownParser::TextReader::skipIndent()
{
    auto isBreak = it.startsWith ("  ") && text.getLength() > 0;

    while (it.advanceIfNextIs (' ')) {}

    if (isBreak)
        text.append ("\n", currentFont, currentColour);
}

//==============================================================================
// The embedded faces have no flags: JUCE would look for others of their name among the system's fonts.

void MarkdownParser::TextReader::toggleBold()
{
    isBold = ! isBold;
    currentFont = (isBold ? styleData.getBoldFont() : styleData.font).withHeight (currentFont.getHeight());
}

void MarkdownParser::TextReader::toggleItalic()
{
    isItalic = ! isItalic;
    const auto height = currentFont.getHeight();

    if (isOxygen (currentFont))
        currentFont = isItalic ? EmbeddedFonts::getBoldFont (height) : EmbeddedFonts::getRegularFont (height);
    else if (isMonospaced (currentFont))
        currentFont = EmbeddedFonts::getMonospacedFont (height);
    else
        currentFont = RenamedTypeface::withStyle (currentFont, currentFont.isBold(), isItalic);
}

void MarkdownParser::TextReader::toggleCode()
{
    isCode = ! isCode;
    const auto height = currentFont.getHeight();
    const auto wasBold = currentFont.isBold();

    if (isCode)
        currentFont = juce::Font (wasBold ? EmbeddedFonts::getMonospacedBold() : EmbeddedFonts::getMonospaced());
    else
        currentFont = wasBold ? EmbeddedFonts::getBoldVariant (styleData.font) : styleData.font;

    currentFont.setHeight (height);
    currentColour = isCode ? styleData.textColour : styleData.textColour.withAlpha ((juce::uint8) 0xcc);
}

//==============================================================================
/** Reads on behind the bracket of a link. It stands for itself when no link follows. */
void MarkdownParser::TextReader::parseLink()
{
    juce::String linkText, target;

    if (! it.readLinkText (linkText))
    {
        text.append ("[", currentFont, currentColour);
        return;
    }

    const auto hasCode = linkText.containsChar ('`');
    linkText = linkText.removeCharacters ("`");

    if (static const juce::String buttonPrefix ("button: "); linkText.startsWithIgnoreCase (buttonPrefix))
        linkText = linkText.substring (buttonPrefix.length());

    if (! it.readLinkTarget (target))
    {
        text.append ("[" + linkText + "]", currentFont, currentColour);
        return;
    }

    const auto start = text.getLength();
    auto font = hasCode ? styleData.getMonospacedFont() : styleData.getFont();
    font.setUnderline (true);

    // Links that stand side by side would become one run of text.
    if (links.size() % 2 == 1)
        font.setExtraKerningFactor (0.0001f);

    text.append (linkText, font, juce::Colour (0xff90ffb1));
    currentFont = isCode ? styleData.getMonospacedFont() : styleData.getFont();
    links.add ({ true, {}, MarkdownLink ({}, target), {}, { start, text.getLength() } });
}

} // namespace orva
