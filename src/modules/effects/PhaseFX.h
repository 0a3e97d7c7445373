#pragma once

#include "core/effects/MasterEffectProcessor.h"
#include "core/modulation/GlidingModulation.h"

namespace orva
{

/** Six all-pass filters for each side, fed back and added to the dry signal. A chain moves their frequency between two others. */
class PhaseFX : public MasterEffectProcessor
{
public:
    enum Parameters
    {
        Frequency1 = 0,    // Hz
        Frequency2,        // Hz
        Feedback,          // 0 ... 1
        Mix                // 0 ... 1
    };

    enum ChainIndex
    {
        PhaseChain = 0
    };

    PhaseFX (MainController*, const juce::String& id);

    juce::Identifier getType() const override       { return "PhaseFX"; }
    juce::String getDescription() const override    { return "A general purpose phase effect used for phasers."; }

    bool producesTail() const override              { return false; }
    void clearTail() override;
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

private:
    static const Attribute attributes[];

    struct Glides
    {
        LinearRamp<float> frequency1, frequency2, feedback, mix;
    };

    template <class Function>
    void forEachGlide (Function&&);
    float getCoefficient (float position) const noexcept;

    static constexpr size_t numStages = 6;
    using Frame = std::array<float, 2>;

    Relaxed<float> frequency1 { 400.0f }, frequency2 { 1600.0f }, feedback { 0.7f }, mix { 1.0f };

    // Audio thread
    Glides glides;
    int glideLength = 0;
    GlidingModulation modulation;
    std::array<Frame, numStages> states {};
    Frame lastOutput {};
};

} // namespace orva
