// The editor for typed values.

#include "ui/widgets/OvSlider.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

void OvSlider::openInputEditor()
{
    inputEditor = std::make_unique<juce::TextEditor>();
    addAndMakeVisible (*inputEditor);
    inputEditor->centreWithSize (getWidth(), 20);
    inputEditor->addListener (this);

    inputEditor->setColour (juce::TextEditor::backgroundColourId, juce::Colour (0x99000000));
    inputEditor->setColour (juce::TextEditor::textColourId, juce::Colour (0xccffffff));
    inputEditor->setColour (juce::TextEditor::highlightedTextColourId, juce::Colours::black);
    inputEditor->setColour (juce::TextEditor::highlightColourId, juce::Colour (0x7fffffff));
    inputEditor->setColour (juce::TextEditor::focusedOutlineColourId, juce::Colour());
    inputEditor->setColour (juce::CaretComponent::caretColourId, juce::Colours::white);
    inputEditor->setFont (EmbeddedFonts::getBoldFont (14.0f));
    inputEditor->setBorder ({});
    inputEditor->setJustification (juce::Justification::centred);

    inputEditor->setText (getTextFromValue (getValue()), false);
    inputEditor->selectAll();
    inputEditor->grabKeyboardFocus();
}

void OvSlider::closeInputEditor (bool useText)
{
    const auto editor = std::move (inputEditor);

    if (! useText || editor == nullptr)
        return;

    const auto value = getValueFromText (editor->getText());

    if ((value >= normRange.start && value < normRange.end) || value == getMaximum())
        setAttributeWithUndo ((float) value);
}

} // namespace orva
