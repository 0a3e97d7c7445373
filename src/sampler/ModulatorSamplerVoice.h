#pragma once

#include "core/synth/ModulatorSynthVoice.h"
#include "sampler/streaming/StreamingSamplerVoice.h"

namespace orva
{

class ModulatorSampler;
class ModulatorSamplerSound;

/** Plays one mapped sample: a streaming voice for each microphone position, each with its own pair of channels in the
    voice's buffer. */
class ModulatorSamplerVoice : public ModulatorSynthVoice
{
public:
    ModulatorSamplerVoice (ModulatorSampler&, int numMicPositions);

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void startNote (int midiNoteNumber, float velocity, juce::SynthesiserSound*, int pitchWheelPosition) override;
    void calculateBlock (int startSample, int numSamples) override;
    void resetVoice() override;

    /** Before the note: where in the sound's start-modulation range it begins, from 0 to 1, or minus the number of samples
        to skip. */
    void setSampleStartModValue (float newValue) noexcept       { sampleStartModValue = newValue; }

    //==============================================================================
    // While the voice is silent, and not on the audio thread.
    void setLoaderBufferSize (int numSamples);
    void setStreamingBufferDataType (bool isFloat);

    void setNonRealtime (bool isNonRealtime) noexcept;

    /** The largest share of its time that the disk was busy for this voice since the last call. Any thread. */
    float takeDiskUsage() noexcept;

private:
    struct BlockPitch
    {
        double step, numSourceSamples;
        const float* steps;     // for each sample, or null
    };

    struct BlockGain
    {
        StereoGain constant;
        std::array<const float*, 2> modulation;     // for each sample from the start of the block on, or null
    };

    bool goOn (juce::AudioBuffer<float>& output, int startSample, int numSamples, float gainOnTop) override;
    void recall (int startSample, int numSamples, float gainOnTop) override;
    int getStartOffset (const StreamingSamplerSound&) const noexcept;
    BlockPitch calculatePitch (int startSample, int numSamples) noexcept;
    BlockGain calculateGain (int startSample, int numSamples) const noexcept;
    bool glideToSoundGain (int startSample, int numSamples) noexcept;
    void renderMicPosition (int index, const BlockPitch&, StereoGain, int startSample, int numSamples);
    bool isAnyMicPlaying() const noexcept;
    int findEndOfSamples (int startSample, int numSamples) const noexcept;
    void showPosition() noexcept;

    ModulatorSampler& sampler;
    std::vector<std::unique_ptr<StreamingSamplerVoice>> micVoices;
    const ModulatorSamplerSound* currentSound = nullptr;
    float sampleStartModValue = 0.0f, velocityCrossfadeGain = 1.0f;
    bool crossfadesGroup = false;       // as the sampler did when the note began, and chose its groups by that
    std::array<LinearRamp<float>, 2> soundGains;        // left and right, as the sound says: it may be edited while it plays
    std::optional<StereoGain> gainBehindEffects;        // of the last block, if it had some

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ModulatorSamplerVoice)
};

} // namespace orva
