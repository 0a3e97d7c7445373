#include "studio/graph/ParameterKnobLookAndFeel.h"

#include "base/text/EmbeddedFonts.h"

namespace scriptnode
{

static constexpr juce::uint32 highlight = 0xff90ffb1;

juce::Font ParameterKnobLookAndFeel::getLabelFont (juce::Label&)
{
    return orva::EmbeddedFonts::getBoldFont (14.0f);
}

juce::Label* ParameterKnobLookAndFeel::createSliderTextBox (juce::Slider& slider)
{
    return std::make_unique<SliderLabel> (slider).release();
}

juce::Rectangle<int> ParameterKnobLookAndFeel::getDialBounds (const juce::Slider& slider)
{
    return { (slider.getWidth() - 48) / 2, 3, 48, 48 };
}

/** From the lower left to the lower right. */
static float getAngle (double proportion)
{
    constexpr auto side = juce::MathConstants<double>::pi * 0.8;
    return static_cast<float> (juce::jmap (juce::jlimit (0.0, 1.0, proportion), -side, side));
}

void ParameterKnobLookAndFeel::drawRotarySlider (juce::Graphics& g, int, int, int, int, float, float, float, juce::Slider& slider)
{
    const auto getProportion = [&] (double value) { return slider.valueToProportionOfLength (slider.getRange().clipValue (value)); };

    const auto position = getProportion (slider.getValue());
    const auto shown = getProportion (slider.getProperties().getWithDefault (modulatedValue, slider.getValue()));

    if (! std::isfinite (position) || ! std::isfinite (shown))
        return;

    const auto alpha = slider.isEnabled() ? 1.0f : 0.5f;
    const auto dial = getDialBounds (slider).toFloat();
    const auto centre = dial.getCentre();

    const auto drawArc = [&] (juce::uint32 colour, double end)
    {
        juce::Path arc;
        arc.addCentredArc (centre.x, centre.y, 21.0f, 21.0f, 0.0f, getAngle (0.0) - 0.02f, getAngle (end) + 0.02f, true);
        g.setColour (juce::Colour (colour).withMultipliedAlpha (alpha));
        g.strokePath (arc, juce::PathStrokeType (4.0f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded));
    };

    drawArc (0xff5a5a5a, 1.0);
    drawArc (0xff9fb6c8, shown);

    const auto body = dial.reduced (8.0f);
    g.setGradientFill ({ juce::Colour (0xff4c4c4c).withMultipliedAlpha (alpha), body.getTopLeft(),
                         juce::Colour (0xff222222).withMultipliedAlpha (alpha), body.getBottomLeft(), false });
    g.fillEllipse (body);

    g.setColour (juce::Colours::white.withAlpha (0.8f * alpha));
    g.drawLine ({ centre.getPointOnCircumference (8.0f, getAngle (position)), centre.getPointOnCircumference (14.5f, getAngle (position)) }, 2.5f);
}

//==============================================================================
ParameterKnobLookAndFeel::SliderLabel::SliderLabel (juce::Slider& s) : slider (s)
{
    setJustificationType (juce::Justification::centred);
    setKeyboardType (juce::TextInputTarget::decimalKeyboard);

    const juce::Colour white (0xffffffff), none (0x00000000), green (highlight);
    setColour (textColourId, white);
    setColour (backgroundColourId, none);
    setColour (outlineColourId, none);
    setColour (outlineWhenEditingColourId, green);

    // The editor takes these over.
    setColour (juce::TextEditor::textColourId, white);
    setColour (juce::TextEditor::backgroundColourId, none);
    setColour (juce::TextEditor::outlineColourId, none);
    setColour (juce::TextEditor::highlightColourId, green.withAlpha (0.5f));
    setColour (juce::TextEditor::focusedOutlineColourId, green);
}

void ParameterKnobLookAndFeel::SliderLabel::refreshText()
{
    if (slider.isMouseOverOrDragging (true) || isMouseOver())
        showValueText();
    else if (! isBeingEdited())
        setText (slider.getName(), juce::dontSendNotification);
}

void ParameterKnobLookAndFeel::SliderLabel::showValueText()
{
    if (! isBeingEdited())
        setText (slider.getTextFromValue (slider.getValue()), juce::dontSendNotification);
}

void ParameterKnobLookAndFeel::SliderLabel::resized()
{
    Label::resized();
    refreshText();
}

void ParameterKnobLookAndFeel::SliderLabel::editorShown (juce::TextEditor* editor)
{
    Label::editorShown (editor);
    editor->setText (slider.getTextFromValue (slider.getValue()), juce::dontSendNotification);
    editor->selectAll();
    editor->setBounds (getLocalBounds());
}

} // namespace scriptnode
