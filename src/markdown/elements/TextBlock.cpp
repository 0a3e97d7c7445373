#include "markdown/elements/TextBlock.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

static constexpr auto paragraphPadding = 5.0f;

float MarkdownParser::TextBlock::layOut (float width)
{
    const auto margin = (float) getTopMargin();
    layout = MarkdownLayout (content, width, parent.getStyleData());
    layout.addYOffset (margin);
    layout.updateLinkAreas (hyperLinks, { 0.0f, margin + paragraphPadding });
    return layout.getHeight() + 2.0f * paragraphPadding;
}

void MarkdownParser::TextBlock::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    const auto position = area.getPosition();
    area = area.withTrimmedTop (paragraphPadding).withTrimmedBottom (paragraphPadding);
    drawHighlight (g, area, position);
    layout.draw (g, area.getPosition());
}

void MarkdownParser::TextBlock::searchInContent (const juce::String& searchString)
{
    searchResults = MarkdownLayout::findMatches (content, searchString, lastWidth);
    searchResults.offsetAll (0.0f, (float) getTopMargin() + paragraphPadding);
}

juce::String MarkdownParser::TextBlock::generateHtml() const
{
    int linkCounter = 0;
    return markdownHtml::createHtmlTag (markdownHtml::styledTextToHtml (content, linkCounter, parent.getHtmlTags()), "p");
}

} // namespace orva
