#pragma once

#include "core/modulation/GlidingModulation.h"
#include "modules/effects/MdaEffectWrapper.h"

namespace orva
{

/** The bit crusher, mixed with the dry signal. */
class MdaDegradeEffect : public MdaEffectWrapper
{
public:
    enum ChainIndex
    {
        MixChain = 0
    };

    MdaDegradeEffect (MainController*, const juce::String& id);

    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

private:
    static const Attribute attributes[];

    Relaxed<float> wetAmount { 1.0f };

    // Audio thread
    juce::AudioBuffer<float> wetBuffer { 2, 0 };
    LinearRamp<float> wetRamp;
    GlidingModulation modulation;
};

} // namespace orva
