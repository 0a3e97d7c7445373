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

/** A field that appears while the interface is open waits for what the user types. */
void MultilineLabel::visibilityChanged()
{
    if (isShowing() && isEditableOnSingleClick() && isEnabled())
        showEditor();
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
