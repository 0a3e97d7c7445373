#include "markdown/elements/Element.h"
#include "base/icons/PathFactory.h"
#include "markdown/database/MarkdownDatabaseHolder.h"
#include "markdown/resolvers/LinkResolver.h"

namespace orva
{

float MarkdownParser::Element::getHeightForWidth (float width)
{
    if (width != lastWidth)
    {
        lastHeight = layOut (width);
        lastWidth = width;
    }

    return lastHeight;
}

juce::StringArray MarkdownParser::Element::prepareLinksForHtmlExport()
{
    using Format = MarkdownLink::Format;
    const auto database = parent.getDatabaseHolder()->getDatabase();
    juce::StringArray missing;

    for (auto& link : hyperLinks)
    {
        const auto anchor = PathFactory::normaliseUrlToId (link.url.toString (Format::AnchorWithHash));

        if (link.url.getType() == MarkdownLink::Type::AnchorOnly)
        {
            link.url = parent.getLastLink().withAnchor (anchor);    // pages of the site name themselves
            continue;
        }

        auto target = database->getLink (link.url.toString (Format::UrlAndAnchor));

        if (target.getType() == MarkdownLink::Type::Unresolved)     // the page, when it has no such headline
            target = database->getLink (link.url.toString (Format::PathOnly)).withAnchor (anchor);

        for (auto* resolver : parent.getLinkResolvers())
            target = resolver->resolveURL (target);

        if (target.getType() == MarkdownLink::Type::Unresolved)
        {
            missing.add (link.url.toString (Format::UrlAndAnchor));
            target = parent.getLastLink();      // it might lead out of the site
        }

        link.url = target;
    }

    return missing;
}

void MarkdownParser::Element::drawHighlight (juce::Graphics& g, juce::Rectangle<float> selectedArea, juce::Point<float> elementPosition) const
{
    if (selected)
    {
        const auto isBright = parent.getStyleData().backgroundColour.getPerceivedBrightness() >= 0.5f;
        g.setColour ((isBright ? juce::Colours::black : juce::Colours::white).withAlpha ((juce::uint8) 0x0c));
        g.fillRoundedRectangle (selectedArea.expanded (0.0f, 6.0f), 3.0f);
    }

    g.setColour (juce::Colours::red.withAlpha ((juce::uint8) 0x7f));

    for (const auto& result : searchResults)
    {
        g.fillRoundedRectangle (result + elementPosition, 3.0f);
        g.drawRoundedRectangle (result + elementPosition, 3.0f, 1.0f);
    }
}

} // namespace orva
