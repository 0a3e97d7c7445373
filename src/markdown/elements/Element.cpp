#include "markdown/elements/Element.h"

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

void MarkdownParser::Element::drawHighlight (juce::Graphics& g, juce::Rectangle<float> area) const
{
    if (selected)
    {
        const auto isBright = parent.getStyleData().backgroundColour.getPerceivedBrightness() >= 0.5f;
        g.setColour ((isBright ? juce::Colours::black : juce::Colours::white).withAlpha ((juce::uint8) 0x0c));
        g.fillRoundedRectangle (area.expanded (0.0f, 6.0f), 3.0f);
    }

    g.setColour (juce::Colours::red.withAlpha ((juce::uint8) 0x7f));

    for (const auto& result : searchResults)
    {
        g.fillRoundedRectangle (result + area.getPosition(), 3.0f);
        g.drawRoundedRectangle (result + area.getPosition(), 3.0f, 1.0f);
    }
}

} // namespace orva
