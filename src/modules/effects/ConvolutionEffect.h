#pragma once

#include "core/controller/NonRealtimeProcessor.h"
#include "core/data/AudioSampleProcessor.h"
#include "core/effects/MasterEffectProcessor.h"
#include "dsp/DelayLine.h"
#include "dsp/convolution/Convolution.h"

namespace orva
{

/** A room or a loudspeaker: convolves the sound with an audio file. A thread of its own prepares the file whenever it or a
    setting has changed; meanwhile the present one sounds on. Without a usable file only the dry signal passes. */
class ConvolutionEffect : public MasterEffectProcessor,
                          public AudioSampleProcessor,
                          public NonRealtimeProcessor
{
public:
    enum Parameters
    {
        DryGain = 0,            // dB
        WetGain,                // dB
        Latency,                // only kept
        ImpulseLength,          // always 1
        ProcessInput,
        UseBackgroundThread,
        Predelay,               // ms, at most 4095 samples at 44.1 or 48 kHz
        HiCut,                  // Hz, at the end of the impulse
        Damping,                // dB, at the end of the impulse
        FFTType                 // see audiofft::createFFT
    };

    ConvolutionEffect (MainController*, const juce::String& id);
    ~ConvolutionEffect() override;

    juce::Identifier getType() const override       { return "Convolution"; }
    juce::String getDescription() const override    { return "A convolution reverb effect."; }
    using MasterEffectProcessor::restoreFromValueTree;

    bool producesTail() const override              { return true; }
    std::optional<double> getLongestEcho() const override    { return impulseSeconds + juce::jlimit (0.0, 0.1, 0.001 * predelay); }
    double getTailSeconds() const override                   { return *getLongestEcho(); }
    void clearTail() override;
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    void nonRealtimeModeChanged (bool isNonRealtime) override;
    bool isPreparing() const noexcept override;
    const juce::CriticalSection& getAudioFileLock() const override    { return fileLock; }

private:
    static const Attribute attributes[];

    class LoadingThread;

    /** Follows a gain within a few milliseconds. */
    struct GainSmoother
    {
        void apply (float* const* channels, int numSamples, float target) noexcept;

        float current = 0.0f;
    };

    void attributeChanged (int index) override;
    void loadedFileChanged() override;
    void loadedFileIsMissing (const juce::String& reference) override;
    void sampleRangeChanged() override;
    void prepareImpulse();
    void updateBackgroundThreads();
    void reportProblem (const juce::String& fileName, const juce::String& problem);
    float getDryLevel() const noexcept;
    void updatePredelay() noexcept;
    void clearPredelay() noexcept;
    void waitForImpulse();

    Relaxed<float> dryGain { -100.0f }, wetGain { 0.0f }, predelay { 0.0f }, highCut { 20000.0f }, damping { 0.0f };
    Relaxed<int> latency { 0 }, fftType { 0 };
    Relaxed<double> impulseSeconds { 0.0 };
    Relaxed<bool> processInput { true }, useBackgroundThread { false };
    Relaxed<bool> isFileMissing { false }, isFileUnusable { false };    // then the sound passes as it came
    std::atomic<bool> predelayChanged { false }, nonRealtime { false };
    juce::CriticalSection fileLock;

    Convolution convolution;

    // Audio thread
    juce::AudioBuffer<float> wetBuffer { 2, 0 };
    GainSmoother drySmoother, wetSmoother;
    std::array<DelayLine<4096, juce::DummyCriticalSection>, 2> predelayLines;
    int numWetSamplesLeft = 0;

    std::unique_ptr<LoadingThread> loadingThread;   // ends before all that it uses
};

} // namespace orva
