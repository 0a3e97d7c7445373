#pragma once

#include <juce_core/juce_core.h>

namespace olac
{

/** The file with the samples of one microphone: "Piano_Soft.ch1" belongs to the map "Piano/Soft". */
juce::String getChannelFileName (const juce::String& monolithReference, int channelIndex);

/** Whether some map may call a file so. */
bool isChannelFileName (const juce::String&);

} // namespace olac
