#pragma once

#include "markdown/layout/MarkdownStyleData.h"
#include "markdown/links/HyperLink.h"

namespace orva
{

/** Text broken into lines, with boxes behind its code and its links. The first line stands on y = 0. Text is measured with the
    message lock held: typefaces are not thread-safe. */
class MarkdownLayout
{
public:
    struct LinkArea
    {
        juce::Range<int> urlRange;
        std::vector<juce::Rectangle<float>> area;
    };

    MarkdownLayout() = default;
    MarkdownLayout (const juce::AttributedString&, float width, const MarkdownStyleData&);

    juce::Rectangle<float> getBounds() const noexcept   { return bounds; }
    float getHeight() const noexcept                    { return bounds.getHeight(); }

    void addYOffset (float amount)      { move ({ 0.0f, amount }); }
    void addXOffset (float amount)      { move ({ amount, 0.0f }); }

    void draw (juce::Graphics&, juce::Point<float> origin) const;

    /** Gives the links of this text their places. */
    void updateLinkAreas (juce::Array<MarkdownHyperLink>&, juce::Point<float> origin) const;

    /** Where the text has these characters, one rectangle for each place. */
    static juce::RectangleList<float> findMatches (const juce::AttributedString&, const juce::String& searchString, float width);

    /** Every place of a text, which is no shorter than two characters, in another one, in small or capital letters. Line ends needn't count as
        characters. */
    static std::vector<juce::Range<int>> getMatchRanges (const juce::String&, const juce::String& searchString, bool countLineBreaks);

    MarkdownStyleData styleData;

private:
    struct PlacedGlyph
    {
        int number;
        juce::Point<float> position;        // on its line
    };

    enum class Kind { normal, code, link };

    /** Glyphs of one font, up to where the next run begins */
    struct Run
    {
        juce::Font font;
        Kind kind;
        size_t firstGlyph;
    };

    template <typename BeginRun, typename AddGlyph>
    static void breakIntoLines (const juce::AttributedString&, float width, BeginRun&&, AddGlyph&&);

    void move (juce::Point<float>);

    std::vector<PlacedGlyph> glyphs;        // but blanks
    std::vector<Run> runs;
    std::vector<juce::Rectangle<float>> codeBoxes, underlines;
    std::vector<LinkArea> linkRanges;
    juce::Rectangle<float> bounds;
};

} // namespace orva
