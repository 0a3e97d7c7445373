#include "markdown/elements/Comment.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

float MarkdownParser::Comment::layOut (float width)
{
    const auto inset = getInset();
    layout = MarkdownLayout (content, width - 3.0f * inset, parent.getStyleData());
    textOrigin = { inset, inset / 2.0f - layout.getBounds().getY() };

    layout.updateLinkAreas (hyperLinks, textOrigin.translated (0.0f, (float) getTopMargin()));
    return layout.getHeight() + 3.0f * inset;
}

void MarkdownParser::Comment::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    area.removeFromBottom (2.0f * getInset());
    drawHighlight (g, area, area.getPosition());

    // The bar at the left is painted twice.
    g.setColour (juce::Colours::grey.withAlpha ((juce::uint8) 0x33));
    g.fillRect (area);
    g.fillRect (area.withWidth (3.0f * parent.getStyleData().getUnit()));
    layout.draw (g, area.getPosition() + textOrigin);
}

void MarkdownParser::Comment::searchInContent (const juce::String& searchString)
{
    const auto inset = getInset();
    searchResults = MarkdownLayout::findMatches (content, searchString, lastWidth - 3.0f * inset);
    searchResults.offsetAll (textOrigin);
}

juce::String MarkdownParser::Comment::generateHtml() const
{
    int linkCounter = 0;
    return markdownHtml::createHtmlTag (markdownHtml::styledTextToHtml (content, linkCounter, parent.getHtmlTags()), "p", "class=\"comment\"");
}

} // namespace orva
