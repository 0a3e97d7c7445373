#include "markdown/layout/MarkdownLayout.h"
#include "base/text/CharacterClass.h"

namespace orva
{

/** The glyph of each character, and the offsets of its two sides */
static void getGlyphs (const juce::Font& font, const juce::String& text, int length, juce::Array<int>& glyphs, juce::Array<float>& offsets)
{
    glyphs.clearQuick();
    offsets.clearQuick();
    font.getGlyphPositions (text, glyphs, offsets);

    if (glyphs.size() == length && offsets.size() == length + 1)
        return;

    // No typeface knows some character, and the lists leave it out.
    glyphs.clearQuick();
    offsets = { 0.0f };

    for (auto character = text.getCharPointer(); ! character.isEmpty(); ++character)
    {
        juce::Array<int> glyph;
        juce::Array<float> sides;
        font.getGlyphPositions (juce::String::charToString (*character), glyph, sides);
        glyphs.add (glyph[0]);
        offsets.add (offsets.getLast() + (glyph.isEmpty() ? 0.0f : sides.getLast()));
    }
}

/** Japanese and Chinese have no blanks: a line may begin with each of their characters, but for the closing ones. */
static bool canBeginLine (juce::juce_wchar character)
{
    static constexpr std::u32string_view closing (U"\u3001\u3002\u3005\u3009\u300b\u300d\u300f\u3011\u3041\u3043\u3045\u3047\u3049\u3063\u3083\u3085\u3087\u30a1\u30a3"
                                                  U"\u30a5\u30a7\u30a9\u30c3\u30e3\u30e5\u30e7\u30fb\u30fc\uff01\uff09\uff0c\uff0e\uff1a\uff1b\uff1f");
    const auto isIdeograph = (character >= 0x3000 && character <= 0x9fff) || (character >= 0xf900 && character <= 0xfaff) || (character >= 0xff00 && character <= 0xffef);
    return isIdeograph && closing.find ((char32_t) character) == std::u32string_view::npos;
}

/** Calls beginRun (attribute) for each run of text, and addGlyph (glyph, its box) for each of its characters but the line ends. The number of a
    blank is -1. */
template <typename BeginRun, typename AddGlyph>
void MarkdownLayout::breakIntoLines (const juce::AttributedString& text, float width, BeginRun&& beginRun, AddGlyph&& addGlyph)
{
    const auto limit = width + 1.0f;
    auto x = 0.0f, y = 0.0f;
    auto canBreak = false;      // the line has a place where it may end
    auto position = text.getText().getCharPointer();
    juce::Array<int> numbers;
    juce::Array<float> offsets;

    for (int i = 0; i < text.getNumAttributes(); ++i)
    {
        const auto& run = text.getAttribute (i);
        const auto length = run.range.getLength();
        const juce::String characters (position, (size_t) length);
        const auto ascent = run.font.getAscent(), fontHeight = run.font.getHeight();

        getGlyphs (run.font, characters, length, numbers, offsets);
        beginRun (run);
        auto character = characters.getCharPointer();
        auto wordEnd = 0;
        x += 2.0f;

        for (int index = 0; index < length; ++index, ++position)
        {
            const auto c = character.getAndAdvance();
            const auto isBlank = juce::CharacterFunctions::isWhitespace (c);

            canBreak = canBreak || isBlank || canBeginLine (c);

            if (isBlank)
            {
                wordEnd = index;
            }
            else if (wordEnd <= index)
            {
                wordEnd = index + 1;

                for (auto next = character; wordEnd < length && ! next.isWhitespace() && ! canBeginLine (*next); ++next)
                    ++wordEnd;
            }

            const auto glyphWidth = offsets[index + 1] - offsets[index];
            const auto isWordTooLong = canBreak && x + offsets[wordEnd] - offsets[index] > limit;
            const auto isLineFull = ! isBlank && x > 2.0f && x + glyphWidth > limit;    // by a word that is longer than a line

            if (c == '\n' || isWordTooLong || isLineFull)
            {
                y += fontHeight * 1.5f;
                x = 2.0f;
                canBreak = false;

                if (c == '\n')
                    continue;
            }

            addGlyph (PlacedGlyph { isBlank ? -1 : numbers[index], { x, y } }, juce::Rectangle<float> (x, y - ascent, glyphWidth, fontHeight));
            x += glyphWidth;
        }
    }
}

/** Makes the last box longer, or begins a new one on the next line. */
static void addToBoxes (std::vector<juce::Rectangle<float>>& boxes, juce::Rectangle<float> box)
{
    if (boxes.empty() || boxes.back().getY() != box.getY() || boxes.back().getRight() < box.getX())
        boxes.push_back (box);
    else
        boxes.back() = boxes.back().getUnion (box);
}

static void moveBoxes (std::vector<juce::Rectangle<float>>& boxes, juce::Point<float> offset)
{
    for (auto& box : boxes)
        box += offset;
}

MarkdownLayout::MarkdownLayout (const juce::AttributedString& text, float width, const MarkdownStyleData& style) : styleData (style)
{
    const auto codeFace = EmbeddedFonts::getMonospaced()->getName();
    auto underline = 0.0f;      // its thickness
    glyphs.reserve ((size_t) text.getText().length());

    // The first line counts, even when it is empty.
    if (text.getNumAttributes() > 0)
        bounds = juce::Rectangle<float> (2.0f, text.getAttribute (0).font.getHeight()).translated (0.0f, -text.getAttribute (0).font.getAscent());

    const auto beginRun = [&] (const juce::AttributedString::Attribute& run)
    {
        const auto kind = run.font.isUnderlined() ? Kind::link : run.font.getTypefaceName() == codeFace ? Kind::code : Kind::normal;
        runs.push_back ({ run.font, kind, glyphs.size() });
        underline = run.font.getDescent() * 0.3f;

        if (kind == Kind::link)
            linkRanges.push_back ({ run.range, {} });
    };

    breakIntoLines (text, width, beginRun, [&] (const PlacedGlyph& glyph, juce::Rectangle<float> box)
    {
        if (glyph.number >= 0)
        {
            bounds = bounds.getUnion (box);
            glyphs.push_back (glyph);
        }

        if (runs.back().kind == Kind::code)
        {
            addToBoxes (codeBoxes, box.expanded (2.0f, 0.0f));
        }
        else if (runs.back().kind == Kind::link)
        {
            addToBoxes (underlines, box.withY (glyph.position.y + 2.0f * underline).withHeight (underline));
            addToBoxes (linkRanges.back().area, box.expanded (2.0f, 0.0f));
        }
    });
}

void MarkdownLayout::move (juce::Point<float> offset)
{
    for (auto& glyph : glyphs)
        glyph.position += offset;

    moveBoxes (codeBoxes, offset);
    moveBoxes (underlines, offset);

    for (auto& link : linkRanges)
        moveBoxes (link.area, offset);

    bounds += offset;
}

void MarkdownLayout::draw (juce::Graphics& g, juce::Point<float> origin) const
{
    // A paragraph may be as long as a book.
    const auto clip = g.getClipBounds().toFloat() - origin;
    const auto isSeen = [clip] (const juce::Rectangle<float>& box) { return box.getBottom() >= clip.getY() && box.getY() <= clip.getBottom(); };

    g.setColour (styleData.codeBackgroundColour);

    for (const auto& box : codeBoxes)
        if (isSeen (box))
            g.fillRoundedRectangle (box + origin, 2.0f);

    g.setColour (styleData.linkBackgroundColour);

    for (const auto& link : linkRanges)
        for (const auto& box : link.area)
            if (isSeen (box))
                g.fillRoundedRectangle (box + origin, 2.0f);

    g.setColour (styleData.linkColour);

    for (const auto& line : underlines)
        if (isSeen (line))
            g.fillRect (line + origin);

    for (size_t i = 0; i < runs.size(); ++i)
    {
        const auto& run = runs[i];
        const auto end = i + 1 < runs.size() ? runs[i + 1].firstGlyph : glyphs.size();
        g.setColour (run.kind == Kind::code ? styleData.codeColour : run.kind == Kind::link ? styleData.linkColour : styleData.textColour);
        g.setFont (run.font);
        const auto seenLines = juce::Range<float> (clip.getY(), clip.getBottom()).expanded (2.0f * run.font.getHeight());

        for (auto glyph = run.firstGlyph; glyph < end; ++glyph)
            if (seenLines.contains (glyphs[glyph].position.y))
                g.getInternalContext().drawGlyph (glyphs[glyph].number, juce::AffineTransform::translation (glyphs[glyph].position + origin));
    }
}

void MarkdownLayout::updateLinkAreas (juce::Array<MarkdownHyperLink>& links, juce::Point<float> origin) const
{
    auto next = linkRanges.begin();     // both are in the order of the text

    for (auto& link : links)
    {
        while (next != linkRanges.end() && next->urlRange.getStart() < link.urlRange.getStart())
            ++next;

        if (next != linkRanges.end() && next->urlRange == link.urlRange)
        {
            link.area = next->area;
            moveBoxes (link.area, origin);
        }
    }
}

//==============================================================================
std::vector<juce::Range<int>> MarkdownLayout::getMatchRanges (const juce::String& anyCase, const juce::String& searchString, bool countLineBreaks)
{
    std::vector<juce::Range<int>> ranges;
    const auto text = CharacterClass::toLowerCase (anyCase), wanted = CharacterClass::toLowerCase (searchString);
    const auto length = wanted.length();

    if (length < 2)
        return ranges;

    auto index = 0;

    for (auto position = text.getCharPointer(); ! position.isEmpty();)
    {
        if (position.compareUpTo (wanted.getCharPointer(), length) == 0)
        {
            ranges.emplace_back (index, index + length);
            index += length;
            position += length;
            continue;
        }

        if (position.getAndAdvance() != '\n' || countLineBreaks)
            ++index;
    }

    return ranges;
}

juce::RectangleList<float> MarkdownLayout::findMatches (const juce::AttributedString& text, const juce::String& searchString, float width)
{
    juce::RectangleList<float> matches;
    const auto ranges = getMatchRanges (text.getText(), searchString, false);

    if (ranges.empty())
        return matches;

    std::vector<juce::Rectangle<float>> boxes;
    breakIntoLines (text, width, [] (const auto&) {}, [&] (const auto&, juce::Rectangle<float> box) { boxes.push_back (box); });

    for (const auto& range : ranges)
    {
        juce::Rectangle<float> match;

        for (int i = range.getStart(); i < juce::jmin (range.getEnd(), (int) boxes.size()); ++i)
            match = match.getUnion (boxes[(size_t) i]);

        matches.addWithoutMerging (match);
    }

    return matches;
}

} // namespace orva
