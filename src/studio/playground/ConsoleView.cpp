#include "studio/playground/ConsoleView.h"

#include "base/text/EmbeddedFonts.h"

namespace snex::jit
{

ConsoleView::ConsoleView()
{
    editor.setFont (orva::EmbeddedFonts::getMonospacedFont (14.0f));
    editor.setColour (juce::CodeEditorComponent::backgroundColourId, juce::Colour (0x22000000));
    editor.setColour (juce::CodeEditorComponent::lineNumberBackgroundId, juce::Colour (0xff555555));
    editor.setColour (juce::CodeEditorComponent::lineNumberTextId, juce::Colours::white);
    editor.setColour (juce::CodeEditorComponent::defaultTextColourId, juce::Colour (0xffbbbbbb));
    editor.setColour (juce::CaretComponent::caretColourId, juce::Colours::white);
    editor.setOpaque (false);
    editor.setReadOnly (true);
    editor.setLineNumbersShown (false);
    addAndMakeVisible (editor);
}

void ConsoleView::logMessage (const juce::String& text)
{
    const juce::ScopedLock sl (lock);
    newText << text;
    triggerAsyncUpdate();
}

void ConsoleView::handleAsyncUpdate()
{
    constexpr auto maxLines = 5000;     // a program may print all day

    juce::String text;

    {
        const juce::ScopedLock sl (lock);
        text.swapWith (newText);
    }

    document.insertText (document.getNumCharacters(), text);

    if (const auto excess = document.getNumLines() - maxLines; excess > 0)
        document.deleteSection ({ document, 0, 0 }, { document, excess, 0 });

    document.clearUndoHistory();
    editor.scrollToLine (juce::jmax (0, document.getNumLines() - editor.getNumLinesOnScreen()));
}

} // namespace snex::jit
