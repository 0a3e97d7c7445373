#pragma once

#include "base/icons/PathFactory.h"

namespace orva
{

/** The waveforms "sine", "triangle", "saw", "square" and "noise". */
class WaveformIcons : public PathFactory
{
public:
    juce::String getId() const override     { return "Waveform Icons"; }
    juce::Path createPath (const juce::String& name) const override;
};

} // namespace orva
