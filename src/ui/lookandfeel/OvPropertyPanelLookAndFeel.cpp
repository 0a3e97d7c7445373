#include "ui/lookandfeel/OvPropertyPanelLookAndFeel.h"
#include "base/text/EmbeddedFonts.h"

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
}

juce::Rectangle<int> OvPropertyPanelLookAndFeel::getPropertyComponentContentPosition (juce::PropertyComponent& component)
{
    const auto labelWidth = juce::jmin (maxLabelWidth, component.getWidth() / 3);
    return { labelWidth, 1, component.getWidth() - labelWidth - 1, component.getHeight() - 3 };
}

} // namespace orva
