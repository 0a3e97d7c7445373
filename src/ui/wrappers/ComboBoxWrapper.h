#pragma once

#include "scripting/content/components/ScriptComboBox.h"
#include "ui/widgets/OvComboBox.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** Shows a menu of a script. The widget sends its choice by itself. */
class ComboBoxWrapper : public ScriptCreatedComponentWrapper
{
public:
    using Control = ScriptingApi::ScriptComboBox;

    ComboBoxWrapper (ScriptContentComponent&, Control&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var&) override    { box.updateValue (juce::dontSendNotification); }

private:
    void updateItems();
    void updateFont();

    Control& control;
    OvComboBox& box;
};

} // namespace orva
