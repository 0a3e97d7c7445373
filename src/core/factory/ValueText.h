#pragma once

#include "base/interface/SliderModes.h"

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

/** "0" for 0.5: the range of the pitch wheel. */
juce::String valueToPitchWheelText (float value);

/** "25.0 Hz", "440 Hz" or "1.5 kHz". */
juce::String frequencyToText (float hertz);

/** "C" for a rounded 0, "40 R" for 40 and "40 L" for -40. */
juce::String balanceToText (float percent);

/** The value of a slider in this mode that a person has typed, such as "1.5k" hertz, "1/8t" or "20L". The present one when no value is meant. */
double readSliderText (SliderMode, const juce::String&, double present);

/** "C3" for note 60; empty for a number that no note has. */
juce::String getNoteName (int noteNumber);

} // namespace orva
