#pragma once

#include "base/icons/PathFactory.h"
#include "ui/lookandfeel/PopupLookAndFeel.h"

namespace orva
{

/** "delete", "bypass", and one for each gesture: "stroke", "press", "glide", "lift", "slide". */
class MPEIcons : public PathFactory
{
public:
    juce::String getId() const override     { return "MPE Icons"; }
    juce::Path createPath (const juce::String& name) const override;
};

/** Draws everything in the page for MPE, in the colours of its layout. */
class MPEPanelLookAndFeel : public PopupLookAndFeel
{
public:
    MPEPanelLookAndFeel();

    juce::Font font;
    juce::Colour textColour { 0xffffffff }, fillColour { 0x7fffffff }, lineColour { 0x19ffffff };

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted, bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;

    void drawComboBox (juce::Graphics&, int width, int height, bool isButtonDown, int buttonX, int buttonY, int buttonW, int buttonH, juce::ComboBox&) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override       { return font; }
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;

    /** Bars with their value on top. Ranges on both sides of 0 grow from the middle. */
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float sliderPos, float minSliderPos, float maxSliderPos,
                           juce::Slider::SliderStyle, juce::Slider&) override;
};

} // namespace orva
