#include "ui/wrappers/LabelWrapper.h"

#include "base/text/ShownText.h"
#include "core/controller/MainController.h"
#include "ui/widgets/MultilineLabel.h"
#include "ui/wrappers/ControlFont.h"
#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

using namespace ScriptingApi;

LabelWrapper::LabelWrapper (ScriptContentComponent& content, ScriptLabel& l, int i)
    : ScriptCreatedComponentWrapper (content, l, i), control (l), label (makeComponent<MultilineLabel>())
{
    label.onTextChange = [this] { changedAtOnce (label.getText() + hiddenText); };

    initAllProperties();
    updateValue (control.getValue());
}

/** What was typed counts, also when the window closes. */
LabelWrapper::~LabelWrapper()
{
    label.hideEditor (false);
}

void LabelWrapper::updateValue (const juce::var& newValue)
{
    const auto text = newValue.toString(), shown = getShownPart (text);
    hiddenText = text.substring (shown.length());

    if (shown != label.getText())       // or what is being typed would be lost
        label.setText (shown, juce::dontSendNotification);
}

void LabelWrapper::updateComponent (int propertyIndex, const juce::var& newValue)
{
    switch (propertyIndex)
    {
        case PropertyIndex::text:               return updateValue (newValue);
        case ScriptLabel::Index::fontName:
        case ScriptLabel::Index::fontSize:
        case ScriptLabel::Index::fontStyle:
        case ScriptLabel::Index::alignment:     return updateFont();
        case PropertyIndex::enabled:
        case ScriptLabel::Index::editable:      return updateEditability();
        case ScriptLabel::Index::multiline:     return label.setMultiline (newValue);
        default:                                return;
    }
}

void LabelWrapper::updateFont()
{
    const auto style = getProperty (ScriptLabel::Index::fontStyle).toString();

    label.setFont (getControlFont (*getContentComponent().getMainController(), getProperty (ScriptLabel::Index::fontName).toString(), style,
                                   getProperty (ScriptLabel::Index::fontSize)));
    label.setUsePasswordCharacter (style == "Password");
    label.setJustificationType (control.getJustification());
}

void LabelWrapper::updateColours()
{
    const auto background = getColour (PropertyIndex::bgColour), text = getColour (PropertyIndex::textColour),
               outline = getColour (PropertyIndex::itemColour);

    label.setColour (juce::Label::textColourId, text);
    label.setColour (juce::Label::backgroundColourId, background);
    label.setColour (juce::Label::backgroundWhenEditingColourId, background);
    label.setColour (juce::Label::textWhenEditingColourId, text);
    label.setColour (juce::Label::outlineColourId, outline);
    label.setColour (juce::TextEditor::highlightColourId, text);
    label.setColour (juce::TextEditor::highlightedTextColourId, text.getPerceivedBrightness() >= 0.5f ? juce::Colours::black : juce::Colours::white);
    label.setColour (juce::TextEditor::focusedOutlineColourId, outline);
    label.setColour (juce::CaretComponent::caretColourId, text);
}

void LabelWrapper::updateEditability()
{
    const bool isEditable = getProperty (ScriptLabel::Index::editable);

    label.setEditable (isEditable, false, false);
    label.setWantsKeyboardFocus (isEditable);
    label.setInterceptsMouseClicks (control.isClickable(), isEditable);
}

} // namespace orva
