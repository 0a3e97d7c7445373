#pragma once

#include "scripting/content/components/ScriptSliderPack.h"
#include "ui/widgets/SliderPack.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** Lets the user edit the values that a script's slider pack refers to. */
class SliderPackWrapper : public ScriptCreatedComponentWrapper
{
public:
    using Control = ScriptingApi::ScriptSliderPack;
    using Index = Control::Index;

    SliderPackWrapper (ScriptContentComponent&, Control&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var&) override;

private:
    void updateBehaviour();
    void updateColours() override;

    Control& control;
    std::shared_ptr<SliderPackData> shownData;      // the widget alone doesn't keep it
    SliderPack& pack;
};

} // namespace orva
