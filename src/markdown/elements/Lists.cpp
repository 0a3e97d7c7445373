#include "markdown/elements/Lists.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

static constexpr auto listOuterGap = 8.0f, listRowGap = 10.0f;

MarkdownParser::BulletPointList::BulletPointList (MarkdownParser& parser, std::vector<Row> rowsToUse)
    : Element (parser)
    , rows (std::move (rowsToUse))
{
    for (const auto& row : rows)
        hyperLinks.addArray (row.links);
}

float MarkdownParser::BulletPointList::layOut (float width)
{
    auto y = 0.0f;
    hyperLinks.clearQuick();

    for (auto& row : rows)
    {
        row.layout = MarkdownLayout (row.content, width - getIndent(), parent.getStyleData());
        const auto height = row.layout.getHeight();
        row.layout.addXOffset (getIndent());

        y += listRowGap;
        row.layout.updateLinkAreas (row.links, { 0.0f, y + (float) getTopMargin() + listOuterGap });
        hyperLinks.addArray (row.links);
        y += height;
    }

    return y + 2.0f * listOuterGap;
}

void MarkdownParser::BulletPointList::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    drawHighlight (g, area, area.getPosition());
    area.removeFromTop (listOuterGap);

    for (size_t i = 0; i < rows.size(); ++i)
    {
        area.removeFromTop (listRowGap);
        const auto position = area.removeFromTop (rows[i].layout.getHeight()).getPosition();
        drawMarker (g, (int) i, position);
        rows[i].layout.draw (g, position);
    }
}

/** The first line of a row stands on its top. */
void MarkdownParser::BulletPointList::drawMarker (juce::Graphics& g, int, juce::Point<float> position) const
{
    const auto bullet = juce::String::fromUTF8 (" \xe2\x80\xa2 ");
    g.setFont (parent.getStyleData().getFont());
    g.setColour (parent.getStyleData().textColour);
    g.drawSingleLineText (bullet, (int) position.x, (int) position.y);
}

void MarkdownParser::EnumerationList::drawMarker (juce::Graphics& g, int row, juce::Point<float> position) const
{
    g.setFont (parent.getStyleData().getBoldFont());
    g.setColour (parent.getStyleData().textColour.withMultipliedAlpha (0.8f));
    g.drawSingleLineText (getMarker (row), (int) position.x + 5, (int) position.y);
}

void MarkdownParser::BulletPointList::searchInContent (const juce::String& searchString)
{
    searchResults.clear();
    auto y = listOuterGap + listRowGap;

    for (const auto& row : rows)
    {
        for (const auto& match : MarkdownLayout::findMatches (row.content, searchString, lastWidth - getIndent()))
            searchResults.addWithoutMerging (match.translated (getIndent(), y));

        y += row.layout.getHeight() + listRowGap;
    }
}

/** The bold numbers of long lists need more room. */
float MarkdownParser::EnumerationList::getIndent() const
{
    return BulletPointList::getIndent() + 0.6f * parent.getStyleData().fontSize * (float) (getMarker (getNumRows() - 1).length() - 2);
}

juce::String MarkdownParser::BulletPointList::getTextForSearch() const
{
    juce::MemoryOutputStream text;

    for (size_t i = 0; i < rows.size(); ++i)
        text << getMarker ((int) i) << " " << rows[i].content.getText() << "\n";

    return text.toUTF8();
}

juce::String MarkdownParser::BulletPointList::generateHtml() const
{
    using namespace markdownHtml;
    int linkCounter = 0;
    juce::MemoryOutputStream items;

    for (const auto& row : rows)
        items << createHtmlTag (styledTextToHtml (row.content, linkCounter, parent.getHtmlTags()), "li");

    return createHtmlTag (items.toUTF8(), getListTag());
}

} // namespace orva
