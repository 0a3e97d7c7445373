#pragma once

#include "scripting/content/components/ScriptLabel.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

class MultilineLabel;

/** Shows a text of the script. What the user types goes back to the control. */
class LabelWrapper : public ScriptCreatedComponentWrapper
{
public:
    LabelWrapper (ScriptContentComponent&, ScriptingApi::ScriptLabel&, int index);
    ~LabelWrapper() override;

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var& newValue) override;

private:
    void updateFont();
    void updateColours() override;
    void updateEditability();

    ScriptingApi::ScriptLabel& control;
    MultilineLabel& label;
    juce::String hiddenText;            ///< what follows the shown part of a very long one
};

} // namespace orva
