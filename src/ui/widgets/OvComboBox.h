#pragma once

#include "ui/widgets/ChoiceBox.h"
#include "ui/widgets/MacroControlledWidget.h"

namespace orva
{

/** A choice whose item id, from 1 up, is the value of a module's attribute. */
class OvComboBox : public ChoiceBox,
                   public MacroControlledWidget,
                   private juce::ComboBox::Listener
{
public:
    explicit OvComboBox (const juce::String& name);
    ~OvComboBox() override;

    void setup (Processor*, int parameterIndex, const juce::String& name) override;
    void updateValue (juce::NotificationType) override;
    juce::NormalisableRange<double> getRange() const override;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void resized() override;

private:
    void comboBoxChanged (juce::ComboBox*) override;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (OvComboBox)
};

} // namespace orva
