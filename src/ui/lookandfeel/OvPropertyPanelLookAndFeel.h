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

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted, bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float width, float height,
                      bool isTicked, bool isEnabled, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float sliderPos, float minSliderPos, float maxSliderPos,
                           juce::Slider::SliderStyle, juce::Slider&) override;

    void drawPropertyPanelSectionHeader (juce::Graphics&, const juce::String& name, bool isOpen, int width, int height) override;
    void drawPropertyComponentBackground (juce::Graphics&, int width, int height, juce::PropertyComponent&) override;
    void drawPropertyComponentLabel (juce::Graphics&, int width, int height, juce::PropertyComponent&) override;
    juce::Rectangle<int> getPropertyComponentContentPosition (juce::PropertyComponent&) override;

    int maxLabelWidth = 110;
    juce::Font comboFont, textButtonFont, labelFont, popupFont;
    juce::Colour propertyBackgroundColour { 0xff3d3d3d };
};

} // namespace orva
