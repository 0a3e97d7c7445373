#include "ui/widgets/OvComboBox.h"
#include "ui/lookandfeel/WidgetColourIds.h"

namespace orva
{

OvComboBox::OvComboBox (const juce::String& name) : ChoiceBox (name), MacroControlledWidget (static_cast<juce::Component&> (*this))
{
    addListener (this);
    setWantsKeyboardFocus (false);
    WidgetColourIds::setDefaults (*this);
}

OvComboBox::~OvComboBox()
{
    setLookAndFeel (nullptr);
}

void OvComboBox::setup (Processor* newProcessor, int newParameterIndex, const juce::String& newName)
{
    MacroControlledWidget::setup (newProcessor, newParameterIndex, newName);
    useGlobalLook();
    WidgetColourIds::setDefaults (*this);
}

void OvComboBox::updateValue (juce::NotificationType)
{
    if (getProcessor() == nullptr)
        return;

    const auto isLocked = checkMacroConnection();

    if (! isLocked)
        numberTag.setNumber (0);

    setEnabled (! isLocked);
    setSelectedId (juce::roundToInt (getProcessor()->getAttribute (getParameterIndex())), juce::dontSendNotification);
}

juce::NormalisableRange<double> OvComboBox::getRange() const
{
    return { 1.0, (double) juce::jmax (1, getNumItems()), 1.0 };
}

void OvComboBox::comboBoxChanged (juce::ComboBox*)
{
    const auto id = getSelectedId();

    if (id == 0)
        return;

    sendValueToMacro (id);

    if (! addToLearningMacro())
        setByUser ((float) id);
}

//==============================================================================
void OvComboBox::mouseDown (const juce::MouseEvent& e)
{
    if (handledByMenu (e))
        return;

    addToLearningMacro();
    juce::ComboBox::mouseDown (e);
}

void OvComboBox::mouseDrag (const juce::MouseEvent& e)
{
    if (pressMovesControl)
        juce::ComboBox::mouseDrag (e);
}

void OvComboBox::mouseUp (const juce::MouseEvent& e)
{
    touchTimer.stopTimer();

    if (pressMovesControl)
        juce::ComboBox::mouseUp (e);
}

void OvComboBox::resized()
{
    juce::ComboBox::resized();
    layOutTag();
}

} // namespace orva
