#include "ui/widgets/MultilineLabel.h"

namespace orva
{

juce::TextEditor* MultilineLabel::createEditorComponent()
{
    auto* editor = juce::Label::createEditorComponent();
    editor->setJustification (getJustificationType());      // so the text stays where it is
    editor->setIndents (4, 0);
    editor->setMultiLine (multiline, true);
    editor->setReturnKeyStartsNewLine (multiline);

    if (passwordMode)
        editor->setPasswordCharacter ('*');

    return editor;
}

/** Everything is selected then. Caret and selection have the text's colour: in front, the caret would hide a part of the first letter. */
void MultilineLabel::editorShown (juce::TextEditor* editor)
{
    juce::Label::editorShown (editor);
    editor->setCaretPosition (0);
    editor->setHighlightedRegion ({ 0, editor->getTotalNumChars() });
}

void MultilineLabel::visibilityChanged()
{
    if (isShowing() && isEditableOnSingleClick() && isEnabled())
    {
        textOnAppearing = getText();
        showEditor();
    }
}

/** Another text is told by JUCE itself. */
void MultilineLabel::editorAboutToBeHidden (juce::TextEditor* editor)
{
    juce::Label::editorAboutToBeHidden (editor);

    if (std::exchange (textOnAppearing, std::nullopt) != getText() || onTextChange == nullptr)
        return;

    juce::MessageManager::callAsync ([label = SafePointer<MultilineLabel> (this)]
    {
        if (label != nullptr && label->isVisible())
            label->onTextChange();
    });
}

void MultilineLabel::paint (juce::Graphics& g)
{
    if (! passwordMode)
        return juce::Label::paint (g);

    g.fillAll (findColour (backgroundColourId));

    if (! isBeingEdited())
    {
        g.setColour (findColour (textColourId));
        g.setFont (getFont());
        g.drawFittedText (juce::String::repeatedString ("*", getText().length()), getBorderSize().subtractedFrom (getLocalBounds()),
                          getJustificationType(), 1);
    }

    g.setColour (findColour (outlineColourId));
    g.drawRect (getLocalBounds(), 2);
}

} // namespace orva
