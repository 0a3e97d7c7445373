#include "scripting/hardcoded/ChannelFilterScriptProcessor.h"
#include "scripting/content/components/ScriptSlider.h"

namespace orva
{

void ChannelFilterScriptProcessor::onInit()
{
    using ScriptingApi::ScriptSlider;

    const auto addKnob = [this] (const char* name, int x, const char* text, double lowest)
    {
        auto knob = add<ScriptSlider> (name, x, 0, text);
        knob->setRange (lowest, 16.0, 1.0);

        if (x > 0)
            knob->setScriptObjectPropertyWithChangeMessage ("width", 170);

        return knob;
    };

    content().setSize (content().getWidth(), 50);
    channelKnob = addKnob ("channelNumber", 0, "MIDI Channel", 1.0);
    firstMpeKnob = addKnob ("mpeStart", 150, "MPE Start Channel", 2.0);
    lastMpeKnob = addKnob ("mpeEnd", 340, "MPE End Channel", 2.0);
    channelKnob->setValue (1);
    firstMpeKnob->setValue (2);
    lastMpeKnob->setValue (16);

    channel = 1;
    updateMpeChannels();
}

/** Older modules that nobody has touched were saved with 0. */
static int toChannel (double value)     { return static_cast<int> (juce::jlimit (1.0, 16.0, value)); }

void ChannelFilterScriptProcessor::onControl (ScriptComponent& component, double newValue)
{
    if (&component == channelKnob.get())
        channel = toChannel (newValue);
    else
        updateMpeChannels();
}

void ChannelFilterScriptProcessor::updateMpeChannels()
{
    auto channels = channelBit (1);

    for (auto c = toChannel (valueOf (*firstMpeKnob)); c <= toChannel (valueOf (*lastMpeKnob)); ++c)
        channels |= channelBit (c);

    mpeChannels = channels;
}

bool ChannelFilterScriptProcessor::passes() const
{
    const auto c = currentEvent->getChannel();
    return mpeMode ? juce::isPositiveAndBelow (c - 1, 16) && (mpeChannels & channelBit (c)) != 0
                   : c == channel;
}

void ChannelFilterScriptProcessor::filter()
{
    message->ignoreEvent (! passes());
}

} // namespace orva
