#include "ui/tiles/TilePopupLookAndFeel.h"

namespace orva
{

void TilePopupLookAndFeel::drawPopupMenuSectionHeader (juce::Graphics& g, const juce::Rectangle<int>& area, const juce::String& sectionName)
{
    g.fillAll (juce::Colour (0x1affffff));
    PopupLookAndFeel::drawPopupMenuSectionHeader (g, area, sectionName);
}

void TilePopupLookAndFeel::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardMenuItemHeight, int& idealWidth, int& idealHeight)
{
    PopupLookAndFeel::getIdealPopupMenuItemSize (text, isSeparator, standardMenuItemHeight, idealWidth, idealHeight);

    if (! isSeparator)
        idealWidth += 2 * (itemHeight - std::exchange (idealHeight, itemHeight));
}

} // namespace orva
