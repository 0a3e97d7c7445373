#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** "-6.0 dB" for a linear gain; -100 dB at the lowest. */
juce::String gainValueToDecibelText (float gain);

/** "-6.00 st" for octaves. */
juce::String pitchValueToSemitoneText (float octaves);

/** "50%" for 0.5. */
juce::String valueToPercentText (float value);

/** "64" for 0.5: the range of a MIDI value. */
juce::String valueToMidiText (float value);

} // namespace orva
