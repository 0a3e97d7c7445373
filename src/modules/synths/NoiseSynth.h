#pragma once

#include "core/synth/ModulatorSynth.h"

namespace orva
{

/** White noise. */
class NoiseSynth : public ModulatorSynth
{
public:
    NoiseSynth (MainController*, const juce::String& id, int numVoices);

    juce::Identifier getType() const override       { return "Noise"; }
    juce::String getDescription() const override    { return "A simple noise generator."; }
};

} // namespace orva
