#pragma once

#include "sampler/streaming/Interpolation.h"
#include "sampler/streaming/SampleLoader.h"

namespace orva
{

struct StereoGain
{
    float left = 1.0f, right = 1.0f;
};

/** Plays one streaming sound at a changing speed, with linear interpolation, and nothing else: envelopes and modulation
    belong to its owner, which tells it for each block how far to advance. */
class StreamingSamplerVoice : public juce::SynthesiserVoice
{
public:
    static constexpr double maxStep = 16.0;

    explicit StreamingSamplerVoice (SampleThreadPool&);

    /** The length of the shared buffer (see setTempBuffer) for blocks of a size. */
    static constexpr int getTempBufferSize (int maxBlockSize)   { return (int) maxStep * maxBlockSize + 4; }

    /** Two channels in which the voice puts its source samples together. Voices that never render at the same time share it. */
    void setTempBuffer (juce::AudioBuffer<float>* buffer)       { tempBuffer = buffer; }

    /** Not on the audio thread: makes room for the fastest speed. */
    void prepareToPlay (double outputSampleRate, int maxBlockSize);

    SampleLoader& getLoader() noexcept                          { return loader; }

    //==============================================================================
    /** Before a note, the pitch ratio. From then on it is the number of source samples per output sample, which may be set
        anew before each block. */
    void setStep (double newStep) noexcept                      { step = newStep; }
    double getStep() const noexcept                             { return step; }

    /** Before a note: how many samples to skip, at most what the sound allows. */
    void setStartOffset (int numSamples) noexcept               { startOffset = numSamples; }

    // Before each block: the source samples that it consumes, its gain, and the step of each sample, at most 16 (null: always `setStep`'s).
    void setSamplesThisBlock (double numSamples) noexcept       { samplesThisBlock = numSamples; }
    void setGain (StereoGain newGain) noexcept                  { constantGain = newGain; }
    void setPitchData (const float* stepOfEachSample) noexcept  { pitchData = stepOfEachSample; }

    /** In samples after the sample's start. */
    double getVoicePosition() const noexcept                    { return voicePosition; }

    /** Ask this, not JUCE's isVoiceActive, which only a juce::Synthesiser keeps up to date. */
    bool isPlaying() const noexcept                             { return playing; }

    void resetVoice();

    //==============================================================================
    bool canPlaySound (juce::SynthesiserSound*) override        { return true; }
    void startNote (int, float, juce::SynthesiserSound*, int) override;
    void stopNote (float, bool) override                        { resetVoice(); }
    void pitchWheelMoved (int) override                         {}
    void controllerMoved (int, int) override                    {}

    /** Both channels are silent before. */
    void render (float* left, float* right, int numSamples);

    /** Adds the next samples to what both channels hold, with the speed and gain of the last block and one more gain. False when there is
        more to do than reading on: then nothing has happened. */
    bool readOn (float* left, float* right, int numSamples, float gainOnTop);

    /** Adds the last samples once more, right after `readOn` has. */
    void readAgain (float* left, float* right, int numSamples, float gainOnTop) const;

    /** Overwrites both channels. */
    void renderNextBlock (juce::AudioBuffer<float>& output, int startSample, int numSamples) override;
    using juce::SynthesiserVoice::renderNextBlock;

private:
    struct Source
    {
        SourceSamples left, right;
        bool isStereo = false;      // else the left ones are all there is
    };

    /** A part of the read buffer in which a voice has nothing to do but read: one scaling, no end, and the disk is in time. */
    struct Stretch
    {
        Source source;
        double start = 0.0, end = 0.0;      // positions of the voice: of the source's first sample, and where the last block may end
    };

    Stretch findStretch() const noexcept;
    void renderSeam (float* left, float* right, int numSamples);
    int fillTempBuffer (int readIndex, int numNeeded);
    void copyToTempBuffer (const olac::SampleBuffer&, int sourceStart, int destStart, int numSamples);
    void read (const Source&, double position, float* left, float* right, int numSamples, float gainOnTop = 1.0f) const noexcept;
    bool isWaitingForDisk() const noexcept;
    float getGainAt (double positionInReadBuffer) const noexcept;
    void fadeTo (float newGain, float* left, float* right, int numSamples);
    void advance (int numSamples);

    // All that reading on needs, in two lines of the processor's cache
    alignas (64) Stretch stretch;
    double voicePosition = 0.0, step = 0.0;
    const float* pitchData = nullptr;
    StereoGain constantGain;

    SampleLoader loader;
    juce::AudioBuffer<float>* tempBuffer = nullptr;
    double samplesThisBlock = 0.0;
    float gain = 1.0f;      ///< less while the disk is late
    int startOffset = 0;
    bool playing = false;
};

} // namespace orva
