#include "markdown/layout/MarkdownLayout.h"

namespace orva
{

/** One glyph for each character, and the offsets of its two sides */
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

/** Calls addGlyph (attribute, glyph) for each character but the line ends. */
template <typename AddGlyph>
void MarkdownLayout::breakIntoLines (const juce::AttributedString& text, float width, AddGlyph&& addGlyph)
{
    const auto limit = width + 1.0f;
    auto x = 0.0f, y = 0.0f;
    auto afterBlank = false;
    auto position = text.getText().getCharPointer();
    juce::Array<int> glyphs;
    juce::Array<float> offsets;

    for (int i = 0; i < text.getNumAttributes(); ++i)
    {
        const auto& run = text.getAttribute (i);
        const auto length = run.range.getLength();
        const juce::String characters (position, (size_t) length);

        getGlyphs (run.font, characters, length, glyphs, offsets);
        auto character = characters.getCharPointer();
        auto wordEnd = 0;
        x += 2.0f;

        for (int index = 0; index < length; ++index, ++position)
        {
            const auto c = character.getAndAdvance();
            const auto isBlank = juce::CharacterFunctions::isWhitespace (c);

            if (isBlank)
            {
                afterBlank = true;
                wordEnd = index;
            }
            else if (wordEnd <= index)
            {
                wordEnd = index + 1;

                for (auto next = character; wordEnd < length && ! next.isWhitespace(); ++next)
                    ++wordEnd;
            }

            if (afterBlank && (c == '\n' || x + offsets[wordEnd] - offsets[index] > limit))
            {
                y += run.font.getHeight() * 1.5f;
                x = 2.0f;
                afterBlank = false;

                if (c == '\n')
                    continue;
            }

            const auto glyphWidth = offsets[index + 1] - offsets[index];
            addGlyph (run, juce::PositionedGlyph (run.font, c, glyphs[index], x, y, glyphWidth, isBlank));
            x += glyphWidth;
        }
    }
}

static juce::Rectangle<float> getBox (const juce::PositionedGlyph& glyph)
{
    return glyph.getBounds().expanded (2.0f, 0.0f);
}

MarkdownLayout::MarkdownLayout (const juce::AttributedString& text, float width, const MarkdownStyleData& style) : styleData (style)
{
    const auto codeFace = EmbeddedFonts::getMonospaced()->getName();

    breakIntoLines (text, width, [&] (const juce::AttributedString::Attribute& run, const juce::PositionedGlyph& glyph)
    {
        const auto box = getBox (glyph);

        if (run.font.isUnderlined())
        {
            if (linkRanges.empty() || linkRanges.back().urlRange != run.range)
                linkRanges.push_back ({ run.range, box });

            linkRanges.back().area = linkRanges.back().area.getUnion (box);
            linkTexts.addGlyph (glyph);
        }
        else if (run.font.getTypefaceName() == codeFace)
        {
            // One box for each line of code
            if (codeBoxes.empty() || codeBoxes.back().getY() != box.getY() || codeBoxes.back().getRight() < box.getX())
                codeBoxes.push_back (box);

            codeBoxes.back() = codeBoxes.back().getUnion (box);
            codeText.addGlyph (glyph);
        }
        else
        {
            normalText.addGlyph (glyph);
        }
    });
}

juce::Rectangle<float> MarkdownLayout::getBounds() const
{
    juce::Rectangle<float> bounds;

    for (auto* glyphs : { &normalText, &codeText, &linkTexts })
        bounds = bounds.getUnion (glyphs->getBoundingBox (0, -1, true));

    return bounds;
}

void MarkdownLayout::move (juce::Point<float> offset)
{
    if (offset.isOrigin())
        return;

    for (auto* glyphs : { &normalText, &codeText, &linkTexts })
        glyphs->moveRangeOfGlyphs (0, -1, offset.x, offset.y);

    for (auto& box : codeBoxes)
        box += offset;

    for (auto& link : linkRanges)
        link.area += offset;
}

void MarkdownLayout::draw (juce::Graphics& g, juce::Point<float> origin) const
{
    g.setColour (styleData.codeBackgroundColour);

    for (const auto& box : codeBoxes)
        g.fillRoundedRectangle (box + origin, 2.0f);

    g.setColour (styleData.linkBackgroundColour);

    for (const auto& link : linkRanges)
        g.fillRoundedRectangle (link.area + origin, 2.0f);

    const auto transform = juce::AffineTransform::translation (origin);
    g.setColour (styleData.textColour);
    normalText.draw (g, transform);
    g.setColour (styleData.codeColour);
    codeText.draw (g, transform);
    g.setColour (styleData.linkColour);
    linkTexts.draw (g, transform);
}

void MarkdownLayout::updateLinkAreas (juce::Array<MarkdownHyperLink>& links, juce::Point<float> origin) const
{
    auto next = linkRanges.begin();     // both are in the order of the text

    for (auto& link : links)
    {
        while (next != linkRanges.end() && next->urlRange.getStart() < link.urlRange.getStart())
            ++next;

        if (next != linkRanges.end() && next->urlRange == link.urlRange)
            link.area = next->area + origin;
    }
}

//==============================================================================
std::vector<juce::Range<int>> MarkdownLayout::getMatchRanges (const juce::String& text, const juce::String& searchString, bool countLineBreaks)
{
    std::vector<juce::Range<int>> ranges;
    const auto length = searchString.length();

    if (length < 2)
        return ranges;

    auto index = 0;

    for (auto position = text.getCharPointer(); ! position.isEmpty();)
    {
        if (position.compareUpTo (searchString.getCharPointer(), length) == 0)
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

    juce::GlyphArrangement glyphs;
    breakIntoLines (text, width, [&] (const auto&, const juce::PositionedGlyph& glyph) { glyphs.addGlyph (glyph); });

    for (const auto& range : ranges)
        matches.addWithoutMerging (glyphs.getBoundingBox (range.getStart(), range.getLength(), true));

    return matches;
}

} // namespace orva
