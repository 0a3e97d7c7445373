#pragma once

#include "core/macros/MacroControlBroadcaster.h"
#include "core/synth/ModulatorSynth.h"

namespace orva
{

/** Makes no sound: what its eight chains say moves the macros of the instrument. */
class MacroModulationSource : public ModulatorSynth
{
public:
    MacroModulationSource (MainController*, const juce::String& id, int numVoices);

    juce::Identifier getType() const override       { return "MacroModulationSource"; }
    juce::String getDescription() const override    { return "A container that processes Modulator instances that can be used as modulation sources for the macro control system"; }

    int countActiveVoices() const override          { return 0; }
    void fadeOutAllVoices() override;
    void insertDefaultEnvelope() override           {}

private:
    friend class MacroModulationSourceVoice;

    void prepareSubBlock (int startSample, int numSamples) override;
    void moveMacros (int startSample, bool withVoice);

    std::array<float, MacroControlBroadcaster::numMacros> lastValues {};    // audio thread
};

} // namespace orva
