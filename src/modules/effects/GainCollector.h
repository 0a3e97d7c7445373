#pragma once

#include "core/effects/MasterEffectProcessor.h"
#include "dsp/ControlSmoother.h"

namespace orva
{

/** Follows the level of the left channel and leaves the sound as it is. */
class GainCollector : public MasterEffectProcessor
{
public:
    enum Parameters
    {
        Smoothing = 0,      // ms
        Mode,               // this and the next are only kept
        Attack,
        Release
    };

    GainCollector (MainController*, const juce::String& id);

    juce::Identifier getType() const override       { return "GainCollector"; }
    juce::String getDescription() const override    { return "deprecated"; }

    bool producesTail() const override              { return false; }
    void clearTail() override                       { smoother.reset (0.0f); }
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    /** Any thread: from 0 to 1. */
    float getCurrentLevel() const noexcept          { return currentLevel; }

private:
    static const Attribute attributes[];

    void attributeChanged (int index) override      { isSmoothing = isSmoothing || index == Smoothing; }

    Relaxed<float> smoothing { 200.0f }, attack { 50.0f }, release { 50.0f };
    Relaxed<int> mode { 0 };
    Relaxed<bool> isSmoothing { false };            // a new module follows at once, until its time is set
    Relaxed<float> currentLevel { 1.0f };
    ControlSmoother smoother;                       // audio thread
};

} // namespace orva
