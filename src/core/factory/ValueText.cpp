#include "core/factory/ValueText.h"
#include <juce_audio_basics/juce_audio_basics.h>
#include "base/text/TypedNumber.h"
#include "core/controller/TempoSyncTable.h"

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

juce::String valueToPitchWheelText (float value)
{
    return juce::String (juce::roundToInt (value * 16384.0f) - 8192);
}

juce::String frequencyToText (float hertz)
{
    if (hertz >= 1000.0f)
        return juce::String (hertz / 1000.0f, 1) + " kHz";

    return (hertz < 30.0f ? juce::String (hertz, 1) : juce::String (juce::roundToInt (hertz))) + " Hz";
}

juce::String balanceToText (float percent)
{
    const auto rounded = juce::roundToInt (juce::jlimit (-100.0f, 100.0f, percent));

    if (rounded == 0)
        return "C";

    return juce::String (std::abs (rounded)) + (rounded > 0 ? " R" : " L");
}

double readSliderText (SliderMode mode, const juce::String& text, double present)
{
    if (! hasTypedNumber (text))
        return present;

    const auto number = readTypedNumber (text);

    switch (mode)
    {
        case SliderMode::Frequency:             return text.containsIgnoreCase ("k") ? number * 1000.0 : number;
        case SliderMode::Pan:                   return text.containsIgnoreCase ("L") ? -std::abs (number) : number;
        case SliderMode::NormalizedPercentage:  return number / 100.0;

        case SliderMode::TempoSync:
        {
            const auto name = text.removeCharacters (" ").toUpperCase();
            const auto index = TempoSyncTable::getIndex (name.toRawUTF8());
            return name == TempoSyncTable::getEntry (index).name ? index : present;
        }

        default: return number;
    }
}

juce::String getNoteName (int noteNumber)
{
    return juce::isPositiveAndBelow (noteNumber, 128) ? juce::MidiMessage::getMidiNoteName (noteNumber, true, true, 3) : juce::String();
}

} // namespace orva
