#pragma once

#include "scripting/content/components/ScriptButton.h"
#include "ui/widgets/OvToggleButton.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** Shows a button of a script. The widget sends its state by itself. */
class ButtonWrapper : public ScriptCreatedComponentWrapper
{
public:
    using Control = ScriptingApi::ScriptButton;

    ButtonWrapper (ScriptContentComponent&, Control&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var&) override;

private:
    void updateFilmstrip();

    Control& control;
    OvToggleButton& button;
};

} // namespace orva
