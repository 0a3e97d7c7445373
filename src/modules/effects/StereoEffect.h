#pragma once

#include "core/effects/VoiceEffectProcessor.h"
#include "core/modulation/RangeRamp.h"

namespace orva
{

/** Gives each voice a place between the sides, and the sum of them a stereo width. */
class StereoEffect : public VoiceEffectProcessor
{
public:
    enum Parameters
    {
        Pan = 0,    // %, how far the modulators move the voices
        Width       // %
    };

    enum ChainIndex
    {
        PanChain = 0
    };

    StereoEffect (MainController*, const juce::String& id, int numVoices);

    juce::Identifier getType() const override       { return "StereoFX"; }
    juce::String getDescription() const override    { return "A polyphonic stereo panner."; }

    bool producesTail() const override              { return false; }
    void clearTail() override                       {}
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    void computeMonoChainValues (int startSample, int numSamples) override;
    void processVoiceBlock (int voiceIndex, juce::AudioBuffer<float>&, int startSample, int numSamples) override;
    void processSubBlock (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

private:
    static const Attribute attributes[];

    Relaxed<float> pan { 1.0f }, width { 1.0f };

    // Audio thread
    RangeRamp depth { 1.0f };
    LinearRamp<float> widthRamp { 1.0f };
    int glideLength = 0;
};

} // namespace orva
