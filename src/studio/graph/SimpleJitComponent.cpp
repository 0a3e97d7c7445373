#include "studio/graph/SimpleJitComponent.h"

#include "base/text/EmbeddedFonts.h"
#include "studio/graph/TreeValue.h"

namespace scriptnode::core
{

using orva::EmbeddedFonts;

SimpleJitComponent::SimpleJitComponent (WrapperNode& n, const simple_jit& f)
    : node (n), formula (f), code (TreeValue::create (n, f.code.getTree(), PropertyIds::Value))
{
    const juce::Colour green (0xff90ffb1);
    editor.setFont (EmbeddedFonts::getMonospacedFont (14.0f));
    editor.setColour (juce::TextEditor::backgroundColourId, juce::Colour (0xff333333));
    editor.setColour (juce::TextEditor::textColourId, juce::Colours::white);
    editor.setColour (juce::TextEditor::highlightColourId, green.withAlpha (0.6f));
    editor.setColour (juce::TextEditor::highlightedTextColourId, juce::Colours::black);
    editor.setColour (juce::TextEditor::focusedOutlineColourId, green);
    editor.setColour (juce::CaretComponent::caretColourId, juce::Colours::white);
    editor.addListener (this);
    addAndMakeVisible (editor);

    code.addListener (this);
    valueChanged (code);
    setSize (384, 32);
}

void SimpleJitComponent::textEditorReturnKeyPressed (juce::TextEditor&)
{
    if (editor.getText() == code.toString())
        return;

    code = editor.getText();
    valueChanged (code);
}

void SimpleJitComponent::valueChanged (juce::Value&)
{
    {
        const TreeReader lock (node);
        errorMessage = formula.getErrorMessage();
    }

    warning = errorMessage.isEmpty() ? snex::JitExpression::findWarnings (code.toString())[0] : juce::String();
    editor.setText (code.toString(), false);
    repaint();
}

void SimpleJitComponent::paint (juce::Graphics& g)
{
    if (errorMessage.isEmpty() && warning.isEmpty())
        return g.fillAll (juce::Colours::green.withSaturation (0.2f).withBrightness (0.4f));

    g.fillAll ((errorMessage.isEmpty() ? juce::Colours::orange : juce::Colours::red).withSaturation (0.2f).withBrightness (0.2f));
    g.setColour (juce::Colours::white.withAlpha (0.6f));
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.drawText (errorMessage + warning, getLocalBounds().removeFromBottom (26).reduced (2), juce::Justification::left);
}

void SimpleJitComponent::resized()
{
    editor.setBounds (getLocalBounds().removeFromTop (24));
}

} // namespace scriptnode::core
