#pragma once

#include "core/modulation/Modulator.h"
#include "core/modulation/TimeModulation.h"

namespace orva
{

/** Produces one control signal that all voices of its synthesiser share. */
class TimeVariantModulator : public Modulator,
                             public TimeModulation
{
public:
    TimeVariantModulator (MainController*, const juce::String& id, Mode);

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    juce::Path getSymbol() const override;

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    Processor* getProcessor() override    { return this; }

    /** First value of the range computed last, as it arrives in the chain. For displays. */
    Relaxed<float> blockValue;
};

} // namespace orva
