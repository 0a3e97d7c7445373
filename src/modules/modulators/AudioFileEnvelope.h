#pragma once

#include "core/data/AudioSampleProcessor.h"
#include "core/modulation/HeldKeys.h"
#include "core/modulation/TimeVariantModulator.h"
#include "dsp/ControlSmoother.h"

namespace orva
{

/** Follows the level of an audio file, which starts with each note. */
class AudioFileEnvelope : public TimeVariantModulator,
                          public AudioSampleProcessor
{
public:
    enum SpecialParameters
    {
        Legato = 0,
        SmoothTime,     // ms
        Mode,
        AttackTime,     // ms
        ReleaseTime,    // ms
        Gain,
        Offset,
        RampLength,     // control values; this and the next have no id
        SyncMode
    };

    enum LevelMode
    {
        Raw = 1,
        Peaks,       ///< the peak of each window, joined by ramps
        Follower     ///< rises and falls with the attack and release time
    };

    enum ChainIndex
    {
        IntensityChain = 0,
        FrequencyChain
    };

    AudioFileEnvelope (MainController*, const juce::String& id, Modulation::Mode);

    juce::Identifier getType() const override       { return "AudioFileEnvelope"; }
    juce::String getDescription() const override    { return "deprecated"; }
    using TimeVariantModulator::restoreFromValueTree;

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void handleOrvaEvent (const OrvaEvent&) override;
    void calculateBlock (int startValue, int numValues) override;

    const juce::CriticalSection& getAudioFileLock() const override    { return fileLock; }

private:
    static const Attribute attributes[];

    void sampleRangeChanged() override;
    void updateSpeed() noexcept;
    float getFollowerCoefficient (float milliseconds) const noexcept;
    float readLevel() noexcept;
    float shapeLevel (float level) noexcept;

    Relaxed<bool> legato { false };
    Relaxed<float> smoothTime { 0.0f }, attackTime { 50.0f }, releaseTime { 50.0f }, gain { 1.0f }, offset { 0.0f };
    Relaxed<int> levelMode { Raw }, rampLength { 1024 }, syncMode { 1 };
    juce::CriticalSection fileLock;
    float peakLevel = 0.0f;       // of the range, guarded by the lock
    Relaxed<double> position { 0.0 };       // also set by whoever changes the range

    // Audio thread
    HeldKeys heldKeys;
    bool hasPlayed = false;       // since it was prepared: settings don't glide into the first note
    int numSilentValues = 0;
    int blocksUntilDisplay = 0;
    double speed = 1.0;           // samples of the file for each control value
    float speedFactor = 1.0f, attackCoefficient = 0.0f, releaseCoefficient = 0.0f, followerLevel = 0.0f, lastValue = 1.0f;
    LinearRamp<float> ramp, gainRamp, offsetRamp;
    float windowPeak = 0.0f;
    int windowCount = 0;
    ControlSmoother smoother;
};

} // namespace orva
