#include "scripting/hardcoded/ChannelSetterScriptProcessor.h"
#include "scripting/content/components/ScriptSlider.h"

namespace orva
{

void ChannelSetterScriptProcessor::onInit()
{
    content().setSize (content().getWidth(), 50);
    auto knob = add<ScriptingApi::ScriptSlider> ("channelNumber", 0, 0, "MIDI Channel");
    knob->setRange (1.0, 16.0, 1.0);
    knob->setValue (1);
    channel = 1;
}

void ChannelSetterScriptProcessor::onControl (ScriptComponent&, double newValue)
{
    channel = static_cast<int> (juce::jlimit (1.0, 16.0, newValue));
}

} // namespace orva
