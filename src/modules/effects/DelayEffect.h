#pragma once

#include "core/controller/TempoListener.h"
#include "core/effects/MasterEffectProcessor.h"
#include "core/modulation/LinearRamp.h"
#include "dsp/DelayLine.h"

namespace orva
{

/** Echoes, with a time and a feedback for each side. */
class DelayEffect : public MasterEffectProcessor,
                    public TempoListener
{
public:
    enum Parameters
    {
        DelayTimeLeft = 0,    // ms, or an index into the TempoSyncTable; at most 5.4 seconds
        DelayTimeRight,
        FeedbackLeft,         // 0 ... 1
        FeedbackRight,
        LowPassFreq,          // this and the next are only kept
        HiPassFreq,
        Mix,                  // 0 ... 1, with both at full level in the middle
        TempoSync
    };

    DelayEffect (MainController*, const juce::String& id);
    ~DelayEffect() override;

    juce::Identifier getType() const override       { return "Delay"; }
    juce::String getDescription() const override    { return "A stereo delay effect"; }

    float getDefaultValue (int index) const override;

    bool producesTail() const override              { return true; }
    double getTailSeconds() const override;
    void clearTail() override;
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    void tempoChanged (double newTempo) override;

private:
    static const Attribute attributes[];

    struct Side
    {
        explicit Side (float milliseconds, int index) : time (milliseconds), tempoIndex (index) {}

        void clear() noexcept
        {
            line.clear();
            echo = 0.0f;
        }

        Relaxed<float> time, feedback { 0.3f };
        Relaxed<int> tempoIndex;

        // Audio thread
        DelayLine<262144, juce::DummyCriticalSection> line;
        float echo = 0.0f;                  // the latest output of the line
        LinearRamp<float> feedbackRamp;
    };

    template <int side> static float getTime (const DelayEffect&);
    template <int side> static void setTime (DelayEffect&, float value);

    void attributeChanged (int index) override;
    void replaceUnknownTempoIndices() noexcept;
    double getSeconds (const Side&) const noexcept;
    void updateDelayTimes() noexcept;
    void rampLevels (int glideLength) noexcept;
    void processSide (Side&, float* samples, int numSamples) noexcept;

    std::array<Side, 2> sides { Side { 300.0f, 6 }, Side { 250.0f, 5 } };
    Relaxed<float> lowPassFrequency { 20000.0f }, highPassFrequency { 40.0f }, mix { 0.5f };
    Relaxed<bool> tempoSync { true };
    std::atomic<bool> timesChanged { true };

    // Audio thread
    LinearRamp<float> dryRamp { 1.0f }, wetRamp { 0.0f };
};

} // namespace orva
