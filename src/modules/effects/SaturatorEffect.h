#pragma once

#include "core/effects/MasterEffectProcessor.h"

namespace orva
{

/** A soft clipper, from a straight line to a hard limit at full scale, mixed with the dry signal. */
class SaturatorEffect : public MasterEffectProcessor
{
public:
    enum Parameters
    {
        Saturation = 0,    // 0 ... 1
        WetAmount,         // 0 ... 1
        PreGain,           // dB
        PostGain           // dB
    };

    SaturatorEffect (MainController*, const juce::String& id);

    juce::Identifier getType() const override       { return "Saturator"; }
    juce::String getDescription() const override    { return "deprecated"; }

    bool producesTail() const override              { return false; }
    void clearTail() override                       {}
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void endRest() override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

private:
    static const Attribute attributes[];

    /** The settings at a moment. */
    struct Curve
    {
        float saturation = 0.0f, wet = 1.0f, preGain = 1.0f, postGain = 1.0f;
    };

    Curve getCurve() const noexcept    { return { saturation, wet, preGain, postGain }; }

    /** The curve at the end of a block: settings glide, whatever the length of the blocks. */
    Curve getNextCurve (int numSamples) const noexcept;

    Relaxed<float> saturation { 0.0f }, wet { 1.0f }, preGain { 1.0f }, postGain { 1.0f };    // gains are factors
    Curve lastCurve;    // audio thread
};

} // namespace orva
