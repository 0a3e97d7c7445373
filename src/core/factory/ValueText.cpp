#include "core/factory/ValueText.h"
#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

juce::String gainValueToDecibelText (float gain)
{
    return juce::String (juce::Decibels::gainToDecibels (gain, -100.0f), 1) + " dB";
}

juce::String pitchValueToSemitoneText (float octaves)
{
    return juce::String (octaves * 12.0f, 2) + " st";
}

juce::String valueToPercentText (float value)
{
    return juce::String (juce::roundToInt (value * 100.0f)) + "%";
}

juce::String valueToMidiText (float value)
{
    return juce::String (juce::roundToInt (value * 127.0f));
}

} // namespace orva
