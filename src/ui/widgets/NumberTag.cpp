#include "ui/widgets/NumberTag.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

NumberTag::NumberTag (juce::Colour shadowColour, float distanceFromEdges, float sideLength)
    : offset (distanceFromEdges), size (sideLength), colour (shadowColour)
{
    setInterceptsMouseClicks (false, false);
    setLookAndFeel (&defaultLookAndFeel);
}

NumberTag::~NumberTag()
{
    setLookAndFeel (nullptr);
}

void NumberTag::setNumber (int newNumber)
{
    if (std::exchange (number, newNumber) != newNumber)
        repaint();
}

void NumberTag::paint (juce::Graphics& g)
{
    if (number == 0)
        return;

    if (auto* methods = dynamic_cast<LookAndFeelMethods*> (&getLookAndFeel()))
        methods->drawNumberTag (g, colour, getLocalBounds(), juce::roundToInt (offset), juce::roundToInt (size), number);
}

void NumberTag::LookAndFeelMethods::drawNumberTag (juce::Graphics& g, juce::Colour& colour, juce::Rectangle<int> area, int offset, int size, int number)
{
    if (number <= 0)
        return;

    const auto inner = area.withTrimmedLeft (offset).withTrimmedTop (offset)
                           .withSize (juce::jmax (0, area.getWidth() - 2 * offset), juce::jmax (0, area.getHeight() - 2 * offset));
    const auto badge = inner.withTrimmedLeft (juce::jmax (0, inner.getWidth() - size)).withHeight (juce::jmin (size, inner.getHeight()));

    if (offset > 0)
        juce::DropShadow (colour.withAlpha ((juce::uint8) 0x4c), 2 * offset, {}).drawForRectangle (g, badge);

    g.setColour (juce::Colour (0xb3ffffff));
    g.drawRoundedRectangle (badge.reduced (1).toFloat(), 4.0f, 1.0f);
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.drawText (juce::String (number), badge, juce::Justification::centred, false);
}

} // namespace orva
