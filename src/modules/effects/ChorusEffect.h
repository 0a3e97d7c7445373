#pragma once

#include "core/effects/MasterEffectProcessor.h"
#include "core/modulation/LinearRamp.h"

namespace orva
{

/** A short delay whose time swings, fed back and subtracted from the dry signal. */
class ChorusEffect : public MasterEffectProcessor
{
public:
    enum Parameters    // all from 0 to 1
    {
        Rate = 0,      // 0.01 ... 10 Hz; below 0.01 it stands still
        Width,
        Feedback,      // 0.5 is none, below it is negative
        Delay          // how much of the delay time swings
    };

    ChorusEffect (MainController*, const juce::String& id);

    juce::Identifier getType() const override       { return "Chorus"; }
    juce::String getDescription() const override    { return "A simple chorus effect."; }

    bool producesTail() const override              { return false; }
    void clearTail() override;
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

private:
    static const Attribute attributes[];

    void attributeChanged (int index) override;
    void updateSettings() noexcept;
    float getSwing() const noexcept                 { return (1.0f - phase * phase) * sweep + baseDelay; }

    Relaxed<float> rate { 0.3f }, width { 0.43f }, feedback { 0.3f }, delay { 1.0f };
    std::atomic<bool> settingsChanged { true }, phaseRestarts { false };

    // Audio thread
    static constexpr float longestDelay = 2000.0f;    // samples, at 44.1 and 48 kHz
    static constexpr int bufferSize = 8192;           // four times that, and a power of two

    float delayScale = 1.0f, baseDelay = 0.0f, sweep = 0.0f;
    float phase = 0.0f, phaseStep = 0.0f;             // -1 ... 1
    float glide = 0.0f, glideFactor = 0.0f;           // what the delay still lacks of a new setting
    LinearRamp<float> feedbackRamp;
    std::array<float, 2> lastTaps {};
    std::array<std::array<float, 2>, bufferSize> frames {};
    int writeIndex = 0;
};

} // namespace orva
