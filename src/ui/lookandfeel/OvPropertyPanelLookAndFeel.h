#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** The rows of property panels. Owners may replace the fonts and the colour. */
class OvPropertyPanelLookAndFeel : public juce::LookAndFeel_V3
{
public:
    OvPropertyPanelLookAndFeel();

    juce::Font getTextButtonFont (juce::TextButton&, int) override    { return textButtonFont; }
    juce::Font getPopupMenuFont() override                            { return popupFont; }
    juce::Font getComboBoxFont (juce::ComboBox&) override             { return comboFont; }
    juce::Font getLabelFont (juce::Label&) override                   { return labelFont; }
    juce::Rectangle<int> getPropertyComponentContentPosition (juce::PropertyComponent&) override;

    int maxLabelWidth = 110;
    juce::Font comboFont, textButtonFont, labelFont, popupFont;
    juce::Colour propertyBackgroundColour { 0xff3d3d3d };
};

} // namespace orva
