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
    juce::String getName() const override           { return "Saturator"; }
    juce::String getDescription() const override    { return "deprecated"; }

    float getAttribute (int index) const override;
    float getDefaultValue (int index) const override    { return index == WetAmount ? 100.0f : 0.0f; }
    void setInternalAttribute (int index, float value) override;
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    bool producesTail() const override              { return false; }
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

private:
    static constexpr SavedAttribute savedAttributes[]
    {
        { "Saturation", Saturation }, { "WetAmount", WetAmount }, { "PreGain", PreGain }, { "PostGain", PostGain }
    };

    /** Gains are factors. */
    template <typename Value>
    struct Settings
    {
        Value saturation { 0.0f }, wet { 1.0f }, preGain { 1.0f }, postGain { 1.0f };
    };

    using Curve = Settings<float>;
    Curve getCurve() const noexcept    { return { settings.saturation, settings.wet, settings.preGain, settings.postGain }; }

    /** The curve at the end of a block: settings glide, whatever the length of the blocks. */
    Curve getNextCurve (int numSamples) const noexcept;

    Settings<Relaxed<float>> settings;
    Curve lastCurve;    // audio thread
};

} // namespace orva
