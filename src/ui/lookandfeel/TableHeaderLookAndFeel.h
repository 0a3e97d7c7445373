#pragma once

#include "ui/lookandfeel/PopupLookAndFeel.h"

namespace orva
{

/** Flat table headers. Their owner chooses the font and the colours. */
class TableHeaderLookAndFeel : public PopupLookAndFeel
{
public:
    TableHeaderLookAndFeel();

    void drawTableHeaderBackground (juce::Graphics&, juce::TableHeaderComponent&) override {}
    void drawTableHeaderColumn (juce::Graphics&, juce::TableHeaderComponent&, const juce::String& columnName, int columnId, int width,
                                int height, bool isMouseOver, bool isMouseDown, int columnFlags) override;

    juce::Font headerFont;
    juce::Colour columnColour { 0xff474747 }, columnTextColour { 0xa2ffffff };
};

} // namespace orva
