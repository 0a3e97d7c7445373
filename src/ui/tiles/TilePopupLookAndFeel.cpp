#include "ui/tiles/TilePopupLookAndFeel.h"

namespace orva
{

void TilePopupLookAndFeel::drawPopupMenuSectionHeader (juce::Graphics& g, const juce::Rectangle<int>& area, const juce::String& sectionName)
{
    g.fillAll (juce::Colour (0x1affffff));
    g.setColour (juce::Colours::white);
    g.setFont (getPopupMenuFont());
    g.drawFittedText (sectionName, area.getX() + 12, area.getY(), area.getWidth() - 16, (int) ((float) area.getHeight() * 0.8f),
                      juce::Justification::bottomLeft, 1, 0.0f);
}

void TilePopupLookAndFeel::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardMenuItemHeight, int& idealWidth, int& idealHeight)
{
    constexpr int itemHeight = 26;

    if (isSeparator)
    {
        idealWidth = 50;
        idealHeight = standardMenuItemHeight > 0 ? standardMenuItemHeight / 2 : 10;
        return;
    }

    auto font = getPopupMenuFont();

    if (const auto largest = (float) standardMenuItemHeight / 1.3f; standardMenuItemHeight > 0 && font.getHeight() > largest)
        font.setHeight (largest);

    idealWidth = (int) std::ceil (font.getStringWidthFloat (text)) + 2 * itemHeight;
    idealHeight = itemHeight;
}

} // namespace orva
