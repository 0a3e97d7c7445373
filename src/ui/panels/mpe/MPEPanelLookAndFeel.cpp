#include "ui/panels/mpe/MPEPanelLookAndFeel.h"

#include "base/text/EmbeddedFonts.h"
#include "ui/lookandfeel/SliderBar.h"
#include "ui/tiles/TileIcons.h"

namespace orva
{

/** Drawn in a square of 24. */
static juce::Path strokeLine (const char* line)
{
    juce::Path centre, outline;
    centre.restoreFromString (line);
    juce::PathStrokeType (3.0f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (outline, centre);
    return outline;
}

juce::Path MPEIcons::createPath (const juce::String& name) const
{
    static constexpr Icon icons[]
    {
        { "delete", TileIcons::createClose },
        { "bypass", [] { return strokeLine ("m 12 2 l 12 11 m 7 5 q 2 9 3 14 q 5 21 12 21 q 19 21 21 14 q 22 9 17 5"); } },
        { "stroke", [] { return strokeLine ("m 12 3 l 12 17 m 7 12 l 12 17 l 17 12 m 5 21 l 19 21"); } },
        { "press",  [] { return strokeLine ("m 5 4 l 19 4 m 5 20 l 19 20 m 12 7 l 12 17 m 9 14 l 12 17 l 15 14"); } },
        { "glide",  [] { return strokeLine ("m 3 12 l 21 12 m 7 8 l 3 12 l 7 16 m 17 8 l 21 12 l 17 16"); } },
        { "lift",   [] { return strokeLine ("m 12 18 l 12 4 m 7 9 l 12 4 l 17 9 m 5 21 l 19 21"); } },
        { "slide",  [] { return strokeLine ("m 12 3 l 12 21 m 8 7 l 12 3 l 16 7 m 8 17 l 12 21 l 16 17"); } }
    };

    return createFrom (icons, name);
}

static void fillIcon (juce::Graphics& g, const juce::String& name, juce::Rectangle<float> area)
{
    if (const auto icon = MPEIcons().createPath (name); ! icon.isEmpty())
        g.fillPath (icon, icon.getTransformToScaleToFit (area, true));
}

//==============================================================================
MPEPanelLookAndFeel::MPEPanelLookAndFeel() : font (EmbeddedFonts::getBoldFont (14.0f)) {}

void MPEPanelLookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool isHighlighted, bool)
{
    if (button.getToggleState())
        g.fillAll (fillColour.withMultipliedAlpha (0.5f));

    if (isHighlighted)
        g.fillAll (lineColour.withMultipliedAlpha (0.2f));

    if (button.getClickingTogglesState())
    {
        g.setColour (textColour.withMultipliedAlpha (button.getToggleState() ? 1.0f : 0.4f));
        fillIcon (g, "bypass", button.getLocalBounds().removeFromLeft (button.getHeight()).reduced (4).toFloat());
    }
}

void MPEPanelLookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setColour (textColour);
    g.setFont (font);
    g.drawText (button.getButtonText(), button.getLocalBounds(), juce::Justification::centred);
}

void MPEPanelLookAndFeel::drawComboBox (juce::Graphics& g, int width, int height, bool, int, int, int, int, juce::ComboBox& box)
{
    constexpr int size = 12;

    g.setColour (textColour);
    fillIcon (g, box.getText(), juce::Rectangle<int> (width - 20, (height - size) / 2, size, size).toFloat());
}

void MPEPanelLookAndFeel::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    PopupLookAndFeel::positionComboBoxText (box, label);
    label.setColour (juce::Label::textColourId, textColour);
}

void MPEPanelLookAndFeel::drawLinearSlider (juce::Graphics& g, int, int, int, int, float, float, float, juce::Slider::SliderStyle, juce::Slider& slider)
{
    constexpr float margin = 2.0f;

    const auto width = (float) slider.getWidth(), height = (float) slider.getHeight();
    const auto available = width - 2.0f * margin;
    const auto bar = getBarRange (slider);

    g.setColour (lineColour);
    g.drawRect (slider.getLocalBounds(), 1);
    g.setGradientFill ({ fillColour.withMultipliedAlpha (1.1f), 0.0f, 0.0f, fillColour.withMultipliedAlpha (0.9f), 0.0f, height, false });
    g.fillRect (margin + (float) bar.getStart() * available, margin, (float) bar.getLength() * available, height - 2.0f * margin);

    if (slider.isEnabled())
    {
        g.setColour (textColour);
        g.setFont (font);
        g.drawText (slider.getTextFromValue (slider.getValue()), slider.getLocalBounds(), juce::Justification::centred);
    }
}

} // namespace orva
