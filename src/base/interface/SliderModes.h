#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** The meaning of a slider's value. Each mode has its own range, unit and way of writing the value. */
enum class SliderMode
{
    Frequency,
    Decibel,
    Time,
    TempoSync,
    Linear,
    Discrete,
    Pan,
    NormalizedPercentage,
    numModes      // no mode yet
};

/** The names that scripts use, in the order of the modes. */
const juce::StringArray& getSliderModeNames();

juce::NormalisableRange<double> getSliderRange (SliderMode);

/** The unit with its leading blank. A panorama says on which side the value lies. */
juce::String getSliderSuffix (SliderMode, float panValue);

/** Bends a range so that this value lies in the middle of the travel. A value outside the range leaves it straight. */
void setSliderCentre (juce::NormalisableRange<double>&, double centre);

} // namespace orva
