#include "markdown/elements/Headline.h"
#include "base/icons/PathFactory.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

MarkdownParser::Headline::Headline (MarkdownParser& parser, int levelToUse, const juce::String& imageText, const juce::AttributedString& text,
                                    const juce::Array<HyperLink>& links, bool isFirstOfPage)
    : Element (parser, links)
    , anchorURL ("#" + text.getText().toLowerCase().replaceCharacter (' ', '-'))
    , content (text)
    , level (levelToUse)
    , isFirst (isFirstOfPage)
    , imageURL (juce::File(), imageText)
{
}

bool MarkdownParser::Headline::hasAnchor (const juce::String& anchor) const
{
    return PathFactory::normaliseUrlToId (anchor) == PathFactory::normaliseUrlToId (anchorURL);
}

int MarkdownParser::Headline::getTopMargin() const
{
    return level == 4 ? 5 : 15 + (int) (parent.getStyleData().getUnit() * 5.0f * (float) (4 - level));
}

float MarkdownParser::Headline::getTopGap() const
{
    return isFirst ? 0.0f : 20.0f * parent.getStyleData().getUnit();
}

/** The place of the text in the element, beside its icon */
juce::Point<float> MarkdownParser::Headline::getTextPosition() const
{
    return { icon.getWidth() > 0 ? (float) icon.getWidth() + 5.0f : 0.0f, getTopGap() };
}

float MarkdownParser::Headline::layOut (float width)
{
    auto style = parent.getStyleData();
    style.codeBackgroundColour = style.linkBackgroundColour = juce::Colours::white.withAlpha ((juce::uint8) 0x19);
    style.textColour = style.codeColour = style.linkColour = style.headlineColour;

    layout = MarkdownLayout (content, width, style);

    if (imageURL.isValid())
    {
        if (! icon.isValid())
            icon = parent.getHeadlinePicture (imageURL);

        icon.layOut (layout.getHeight(), imageURL.getExtraData());
        layout = MarkdownLayout (content, width - getTextPosition().x, style);
    }

    const auto height = layout.getHeight();

    const auto margin = (float) getTopMargin();
    layout.addYOffset (margin);
    layout.updateLinkAreas (hyperLinks, getTextPosition().translated (0.0f, margin));
    return getTopGap() + height + 10.0f * parent.getStyleData().getUnit();
}

void MarkdownParser::Headline::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    const auto position = area.getPosition();
    area.removeFromTop (getTopGap());
    auto lineIndent = 0.0f;

    if (icon.getWidth() > 0)
    {
        icon.drawAt (g, { juce::roundToInt (area.getX()) + 5, (int) area.getY() });
        area.removeFromLeft ((float) icon.getWidth());
        area.removeFromLeft (5.0f);
        lineIndent = 15.0f;
    }

    drawHighlight (g, area, position);

    if (level <= 3)
    {
        const auto y = (int) (area.getBottom() - 12.0f * parent.getStyleData().getUnit());
        g.setColour (juce::Colours::grey.withAlpha ((juce::uint8) 0x33));
        g.fillRect (area.withTrimmedLeft (lineIndent).withY ((float) y).withHeight (1.0f));
    }

    layout.draw (g, area.getPosition());
}

void MarkdownParser::Headline::searchInContent (const juce::String& searchString)
{
    searchResults = MarkdownLayout::findMatches (content, searchString, lastWidth - getTextPosition().x);
    searchResults.offsetAll (getTextPosition().translated (0.0f, (float) getTopMargin()));
}

void MarkdownParser::Headline::addImageLinks (juce::Array<MarkdownLink>& links)
{
    if (imageURL.isValid())
        links.add (imageURL.withExtraData ("256px"));
}

juce::String MarkdownParser::Headline::generateHtml() const
{
    using namespace markdownHtml;
    int linkCounter = 0;
    const auto iconTag = imageURL.isValid() ? createImageTag (parent.resolveLink (imageURL).withExtraData ({}))
                                         : juce::String();

    // The id is what is left of the anchor in a link.
    return createHtmlTag (iconTag + styledTextToHtml (content, linkCounter, parent.getHtmlTags()), "h" + juce::String (level),
                          createAttribute ("id", PathFactory::normaliseUrlToId (anchorURL).substring (1)));
}

} // namespace orva
