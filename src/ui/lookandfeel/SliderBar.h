#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Where the bar of a slider begins and ends, from 0 to 1. Values on both sides of 0 grow from the middle. */
inline juce::Range<double> getBarRange (const juce::Slider& slider)
{
    const auto minimum = slider.getMinimum(), length = slider.getMaximum() - minimum;
    const auto position = length > 0.0 ? (slider.getValue() - minimum) / length : 0.0;

    if (minimum < 0.0 && slider.getMaximum() > 0.0)
        return juce::Range<double>::between (position, 0.5);

    return { 0.0, std::pow (position, slider.getSkewFactor()) };
}

} // namespace orva
