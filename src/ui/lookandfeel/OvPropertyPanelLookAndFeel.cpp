#include "ui/lookandfeel/OvPropertyPanelLookAndFeel.h"
#include "base/text/EmbeddedFonts.h"
#include "ui/lookandfeel/SliderBar.h"

namespace orva
{

OvPropertyPanelLookAndFeel::OvPropertyPanelLookAndFeel()
    : comboFont (EmbeddedFonts::getRegularFont (13.0f)), textButtonFont (comboFont), labelFont (comboFont), popupFont (comboFont)
{
    setColour (juce::PopupMenu::highlightedBackgroundColourId, juce::Colour (0xff999999));
    setColour (juce::PopupMenu::backgroundColourId, juce::Colour (0xff333333));
    setColour (juce::PopupMenu::textColourId, juce::Colour (0xff999999));
    setColour (juce::PopupMenu::highlightedTextColourId, juce::Colour (0xff333333));
    setColour (juce::PopupMenu::headerTextColourId, juce::Colour (0xff999999));
    setColour (juce::TextEditor::highlightColourId, juce::Colour (0x7f90ffb1));
    setColour (juce::TextEditor::focusedOutlineColourId, juce::Colour (0xff90ffb1));

    for (const auto id : { (int) juce::TextEditor::backgroundColourId, (int) juce::ComboBox::backgroundColourId,
                           (int) juce::TextPropertyComponent::backgroundColourId, (int) juce::BooleanPropertyComponent::backgroundColourId })
        setColour (id, juce::Colour (0xff2b2b2b));

    for (const auto id : { (int) juce::TextEditor::textColourId, (int) juce::ComboBox::textColourId, (int) juce::ComboBox::arrowColourId,
                           (int) juce::TextPropertyComponent::textColourId, (int) juce::ToggleButton::textColourId })
        setColour (id, juce::Colour (0xffdddddd));

    for (const auto id : { (int) juce::TextEditor::outlineColourId, (int) juce::ComboBox::outlineColourId, (int) juce::ComboBox::buttonColourId,
                           (int) juce::TextPropertyComponent::outlineColourId, (int) juce::BooleanPropertyComponent::outlineColourId })
        setColour (id, juce::Colour());
}

//==============================================================================
/** The button's own colour, if it has one. */
static juce::Colour getButtonColour (const juce::Button& button, int id, juce::Colour otherwise)
{
    return button.isColourSpecified (id) ? button.findColour (id) : otherwise;
}

void OvPropertyPanelLookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool isHighlighted, bool isDown)
{
    const auto fill = [&] (juce::Colour colour)
    {
        g.setColour (colour);
        g.fillRoundedRectangle (button.getLocalBounds().toFloat(), 2.0f);
    };

    if (button.getToggleState())
        fill (getButtonColour (button, juce::TextButton::buttonOnColourId, juce::Colour (0x6690ffb1)));

    if (isHighlighted)
        fill (juce::Colour (0x19ffffff));

    if (isDown)
        fill (juce::Colour (0x19ffffff));
}

void OvPropertyPanelLookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.setColour (button.getToggleState() ? getButtonColour (button, juce::TextButton::textColourOnId, juce::Colours::black)
                                         : getButtonColour (button, juce::TextButton::textColourOffId, juce::Colours::white));
    g.drawText (button.getButtonText(), button.getLocalBounds(), juce::Justification::centred);
}

void OvPropertyPanelLookAndFeel::drawTickBox (juce::Graphics& g, juce::Component&, float x, float y, float width, float height,
                                              bool isTicked, bool, bool, bool)
{
    const auto box = juce::Rectangle (x, y, width, height).reduced (width * 0.1f);
    g.setColour (juce::Colour (0xff999999));
    g.drawRoundedRectangle (box, 2.0f, 1.0f);

    if (isTicked)
    {
        g.setColour (juce::Colour (0xff90ffb1));
        g.fillRoundedRectangle (box.reduced (3.0f), 1.0f);
    }
}

/** Draws the button with the font of the other rows. */
void OvPropertyPanelLookAndFeel::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool isHighlighted, bool isDown)
{
    constexpr float indent = 4.0f;
    const auto size = comboFont.getHeight() * 1.1f;
    drawTickBox (g, button, indent, ((float) button.getHeight() - size) * 0.5f, size, size, button.getToggleState(), button.isEnabled(), isHighlighted, isDown);

    g.setColour (button.findColour (juce::ToggleButton::textColourId).withMultipliedAlpha (button.isEnabled() ? 1.0f : 0.5f));
    g.setFont (comboFont);
    g.drawText (button.getButtonText(), button.getLocalBounds().withTrimmedLeft ((int) (size + 2.0f * indent)), juce::Justification::centredLeft);
}

void OvPropertyPanelLookAndFeel::drawPopupMenuBackground (juce::Graphics& g, int, int)
{
    g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
}

void OvPropertyPanelLookAndFeel::drawLinearSlider (juce::Graphics& g, int, int, int width, int height, float, float, float,
                                                   juce::Slider::SliderStyle, juce::Slider& slider)
{
    constexpr float margin = 2.0f;
    const auto available = (float) width - margin;
    const auto bar = getBarRange (slider);

    g.fillAll (slider.findColour (juce::Slider::backgroundColourId));
    g.setColour (slider.findColour (juce::Slider::thumbColourId).withMultipliedAlpha (slider.isEnabled() ? 0.8f : 0.4f));
    g.fillRect (margin + (float) bar.getStart() * available, margin, (float) bar.getLength() * available, (float) height - margin);
}

//==============================================================================
void OvPropertyPanelLookAndFeel::drawPropertyPanelSectionHeader (juce::Graphics& g, const juce::String& name, bool isOpen, int width, int height)
{
    const auto line = [&] (int y, juce::uint32 colour)
    {
        g.setColour (juce::Colour (colour));
        g.fillRect (0, y, width, 1);
    };

    g.fillAll (juce::Colour (0xff1b1b1b));
    g.setGradientFill ({ juce::Colour (0x06ffffff), 0.0f, 0.0f, juce::Colour (0x10000000), 0.0f, (float) height, false });
    g.fillAll();
    line (0, 0x10ffffff);
    line (height - 1, 0x58000000);

    const auto size = (float) height * 0.75f, indent = ((float) height - size) * 0.5f;
    drawTreeviewPlusMinusBox (g, { indent, indent, size, size }, juce::Colours::black, isOpen, false);

    const auto textX = (int) (indent * 2.0f + size + 2.0f);
    g.setColour (juce::Colour (0xffa2a2a2));
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.drawText (name, textX, 0, width - textX - 4, height, juce::Justification::centredLeft);
}

void OvPropertyPanelLookAndFeel::drawPropertyComponentBackground (juce::Graphics& g, int width, int height, juce::PropertyComponent&)
{
    g.fillAll (propertyBackgroundColour);
    g.setColour (juce::Colour (0x07ffffff));
    g.fillRect (0, 0, width, 1);
    g.setColour (juce::Colour (0x0c000000));
    g.fillRect (0, height - 1, width, 1);
}

void OvPropertyPanelLookAndFeel::drawPropertyComponentLabel (juce::Graphics& g, int, int, juce::PropertyComponent& component)
{
    const auto content = getPropertyComponentContentPosition (component);
    g.setColour (juce::Colour (component.isEnabled() ? 0xffdddddd : 0x99dddddd));
    g.setFont (labelFont);
    g.drawFittedText (component.getName(), 3, content.getY(), content.getX() - 8, content.getHeight(), juce::Justification::centredRight, 2);
}

juce::Rectangle<int> OvPropertyPanelLookAndFeel::getPropertyComponentContentPosition (juce::PropertyComponent& component)
{
    const auto labelWidth = juce::jmin (maxLabelWidth, component.getWidth() / 3);
    return { labelWidth, 1, component.getWidth() - labelWidth - 1, component.getHeight() - 3 };
}

} // namespace orva
