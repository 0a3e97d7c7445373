#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** An effect whose response a filter graph can draw. */
class FilterEffect
{
public:
    virtual ~FilterEffect() = default;

    /** Message thread: the curve as it sounds at the moment. */
    virtual juce::IIRCoefficients getDisplayCoefficients (int filterIndex) const = 0;
};

} // namespace orva
