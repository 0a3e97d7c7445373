#include "scripting/hardcoded/ChannelSetterScriptProcessor.h"
#include "scripting/content/components/ScriptSlider.h"

namespace orva
{

void ChannelSetterScriptProcessor::onInit()
{
    content().setSize (content().getWidth(), 50);
    add<ScriptingApi::ScriptSlider> ("channelNumber", 0, 0, "MIDI Channel")->setRange (1.0, 16.0, 1.0);
    channel = 1;
}

void ChannelSetterScriptProcessor::onControl (ScriptComponent&, double newValue)
{
    channel = static_cast<int> (juce::jlimit (1.0, 16.0, newValue));
}

} // namespace orva
