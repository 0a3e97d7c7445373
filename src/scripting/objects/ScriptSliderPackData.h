#pragma once

#include "base/data/SliderPackData.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/ScriptingNames.h"

namespace orva
{

/** A list of values that a script owns; controls and signal graphs show and read it. */
class ScriptingObjects::ScriptSliderPackData : public ConstScriptingObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ScriptSliderPackData>;

    /** It has 16 sliders. */
    explicit ScriptSliderPackData (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "SliderPackData"; }
    juce::String getDebugValue() const override         { return juce::String (data.getNumSliders()); }
    bool objectExists() const override                  { return true; }

    SliderPackData& getData() noexcept                  { return data; }

private:
    void setValue (int sliderIndex, float value)        { checkIndex (sliderIndex); data.setValue (sliderIndex, value, juce::sendNotification); }
    double getValue (int sliderIndex)                   { checkIndex (sliderIndex); return data.getValue (sliderIndex); }
    void setNumSliders (int numSliders)                 { data.setNumSliders (numSliders); }
    int getNumSliders() const                           { return data.getNumSliders(); }
    void setRange (double minimum, double maximum, double stepSize)    { data.setRange (minimum, juce::jmax (minimum, maximum), stepSize); }

    void checkIndex (int index) const                   { script::checkRange (index, 0, data.getNumSliders() - 1); }

    SliderPackData data;
};

} // namespace orva
