#pragma once

#include "core/controller/TempoListener.h"
#include "core/data/AudioSampleProcessor.h"
#include "core/synth/ModulatorSynth.h"

namespace orva
{

/** Plays one audio file with each note, on request in a loop, backwards, at the pitch of the key and in time with the host. */
class AudioLooper : public ModulatorSynth,
                    public AudioSampleProcessor,
                    private TempoListener
{
public:
    enum SpecialParameters
    {
        SyncMode = numSynthAttributes,
        LoopEnabled,
        PitchTracking,
        RootNote,
        SampleStartMod,    // ms
        Reversed
    };

    /** How many quarter notes the file takes. */
    enum SyncModes
    {
        FreeRunning = 1,
        OneBeat,
        TwoBeats,
        OneBar,
        TwoBars,
        FourBars
    };

    struct Documentation : public ModulatorSynth::Documentation
    {
        Documentation();
    };

    AudioLooper (MainController*, const juce::String& id, int numVoices);
    ~AudioLooper() override;

    juce::Identifier getType() const override       { return "AudioLooper"; }
    juce::String getDescription() const override    { return "Plays a single audio sample."; }
    using ModulatorSynth::restoreFromValueTree;
    std::unique_ptr<ProcessorDocumentation> createDocumentation() const override;

    const juce::CriticalSection& getAudioFileLock() const override    { return fileLock; }

    /** How much faster than recorded the file plays, so that it fits the tempo. */
    double getSpeedFactor() const noexcept;

private:
    friend class AudioLooperVoice;

    static const Attribute attributes[];

    void attributeChanged (int index) override;
    void tempoChanged (double) override             { updateSpeedFactor(); }
    void sampleRangeChanged() override              { updateSpeedFactor(); }
    void prepareFile (const juce::AudioBuffer<float>*, double sampleRate) override;
    void loadedFileChanged() override;
    void loadedFileIsReady() override;
    void updateSpeedFactor() noexcept;

    Relaxed<int> syncMode { FreeRunning }, rootNote { 64 }, sampleStartMod { 0 };
    Relaxed<bool> pitchTracking { false }, reversed { false };
    Relaxed<double> speedFactor { 1.0 };
    Relaxed<int> fileNumber { 0 };              // another one for each file
    std::optional<int> rootNoteOfFile;          // while one is loaded
    juce::CriticalSection fileLock;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AudioLooper)
};

} // namespace orva
