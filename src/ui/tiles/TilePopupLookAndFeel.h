#pragma once

#include "ui/lookandfeel/PopupLookAndFeel.h"

namespace orva
{

/** The menus of the tile layout: high items with room at both sides. */
class TilePopupLookAndFeel : public PopupLookAndFeel
{
public:
    void drawPopupMenuSectionHeader (juce::Graphics&, const juce::Rectangle<int>& area, const juce::String& sectionName) override;
    void getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardMenuItemHeight, int& idealWidth, int& idealHeight) override;
};

} // namespace orva
