#pragma once

#include "ui/widgets/MacroControlledWidget.h"
#include "ui/widgets/TilePopup.h"

namespace orva
{

/** Switches a module's attribute between 0 and 1, and can open a tile as a popup. */
class OvToggleButton : public juce::ToggleButton,
                       public MacroControlledWidget
{
public:
    explicit OvToggleButton (const juce::String& name);
    ~OvToggleButton() override;

    void setup (Processor*, int parameterIndex, const juce::String& name) override;
    void updateValue (juce::NotificationType) override;
    juce::NormalisableRange<double> getRange() const override    { return { 0.0, 1.0, 1.0 }; }

    /** On only while the button is held. */
    bool isMomentary = false;

    /** The listeners that are told when `updateValue` has changed the state. */
    juce::NotificationType updateNotification = juce::dontSendNotification;

    /** The popup that a press opens. */
    TilePopupOpener popup;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void resized() override;

private:
    void clicked() override;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (OvToggleButton)
};

} // namespace orva
