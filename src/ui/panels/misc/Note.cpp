#include "ui/panels/misc/Note.h"

#include "base/text/EmbeddedFonts.h"

namespace orva
{

Note::Note (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour());
    addSetting ("Text", "", [this] { return editor.getText(); }, [this] (const juce::var& text) { editor.setText (text.toString()); }).isWrittenAtDefault = false;

    editor.setLookAndFeel (&look);
    editor.setFont (EmbeddedFonts::getBoldFont (14.0f));
    editor.setColour (juce::TextEditor::backgroundColourId, juce::Colour());
    editor.setColour (juce::TextEditor::textColourId, juce::Colour (0xccffffff));
    editor.setColour (juce::TextEditor::highlightColourId, juce::Colour (0xff90ffb1));
    editor.setMultiLine (true, true);
    editor.setReadOnly (true);
    editor.setCaretVisible (false);
    addAndMakeVisible (editor);
}

} // namespace orva
