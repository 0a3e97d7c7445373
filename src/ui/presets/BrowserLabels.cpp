#include "ui/presets/BrowserLabels.h"

namespace orva
{

static void call (const std::function<void()>& function)
{
    if (function != nullptr)
        function();
}

juce::TextEditor* NiceLabel::createEditorComponent()
{
    auto* editor = juce::Label::createEditorComponent();
    editor->setIndents (4, 7);
    return editor;
}

void NiceLabel::textWasEdited()
{
    if (reportsEdits)
        textWasChanged();
}

void NiceLabel::textEditorTextChanged (juce::TextEditor& editor)
{
    juce::Label::textEditorTextChanged (editor);

    if (getCurrentTextEditor() == &editor && onTyping != nullptr)
        onTyping (editor.getText());
}

void NiceLabel::textEditorReturnKeyPressed (juce::TextEditor& editor)
{
    const juce::Component::SafePointer<juce::Component> self (this);
    const auto isKey = editor.hasKeyboardFocus (true);      // else another component was clicked

    if (editor.getText() == getText())
    {
        hideEditor (true);
        textWasEdited();
        call (onTextChange);
    }
    else
    {
        juce::Label::textEditorReturnKeyPressed (editor);
    }

    if (isKey && self != nullptr)
        call (onReturn);
}

void NiceLabel::textEditorEscapeKeyPressed (juce::TextEditor& editor)
{
    juce::Label::textEditorEscapeKeyPressed (editor);

    if (onTyping != nullptr)
        onTyping (getText());

    call (onEscape);
}

//==============================================================================
BetterLabel::BetterLabel (PresetBrowser* browser) : PresetBrowserChildComponentBase (browser)
{
    setEditable (true, true, false);

    for (auto id : std::initializer_list<int> { juce::Label::textColourId, juce::Label::textWhenEditingColourId, juce::TextEditor::highlightedTextColourId,
                                               juce::CaretComponent::caretColourId })
        setColour (id, juce::Colours::white);

    setColour (juce::Label::outlineWhenEditingColourId, juce::Colours::transparentBlack);
    setColour (juce::TextEditor::focusedOutlineColourId, juce::Colours::transparentBlack);
}

void BetterLabel::update()
{
    if (getBrowser() == nullptr)
        return;

    const auto& look = getBrowserLook();
    setColour (juce::Label::backgroundColourId, look.highlightColour.withAlpha ((juce::uint8) 0x19));
    setFont (look.font);
}

} // namespace orva
