#pragma once

#include "base/events/OrvaEvent.h"
#include "base/threads/Relaxed.h"
#include "core/modulation/LinearRamp.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <atomic>
#include <limits>

namespace orva
{

class ModulatorSynth;

/** Base of every voice of every synthesiser.

    A concrete voice sets `uptimeDelta` in `startNote` and renders into `voiceBuffer` in `calculateBlock`, where it
    also applies its gain modulation and voice effects (`applyGainModulation`, `applyVoiceEffects`). The fades of the
    event's gain, the kill fade and the mix into the synthesiser are done here.

    Everything but construction and `prepareToPlay` runs on the audio thread.
*/
class ModulatorSynthVoice : public juce::SynthesiserVoice
{
public:
    /** Create a voice right before it is added to its owner: the owner's voice count becomes the voice's index. */
    explicit ModulatorSynthVoice (ModulatorSynth* owner);

    virtual void prepareToPlay (double sampleRate, int samplesPerBlock);

    /** Renders the range into `voiceBuffer`. Start and length are multiples of 8. */
    virtual void calculateBlock (int startSample, int numSamples) = 0;

    virtual void setInactive() noexcept;

    /** Ends the voice at once. Its owner takes it out of the active ones before it renders the next sub-block. */
    virtual void resetVoice();

    /** Ends the voice when its kill fade is done, or when nothing keeps it alive after its release. */
    virtual void checkRelease();

    bool canPlaySound (juce::SynthesiserSound* sound) override          { return sound != nullptr; }
    void startNote (int midiNoteNumber, float velocity, juce::SynthesiserSound*, int pitchWheelPosition) override;
    void stopNote (float velocity, bool allowTailOff) override;
    void pitchWheelMoved (int) override                                 {}
    void controllerMoved (int, int) override                            {}
    void renderNextBlock (juce::AudioBuffer<float>& output, int startSample, int numSamples) override;
    using juce::SynthesiserVoice::renderNextBlock;

    /** Most voices are at rest most of the time: nothing fades, no modulator moves, and their sound just goes on. Then they render without a
        look at all that could have changed. What is done to the voice itself wakes it, and a setting of any module wakes all
        (`MainController::wakeVoices`). No rest is longer than a tenth of a second, so whatever else has changed is heard, too.
        False, and nothing was rendered, when it takes `renderNextBlock`. */
    bool renderAtRest (juce::AudioBuffer<float>& output, int startSample, int numSamples);

    /** Takes over what the event says about the voice: gain, pitch, transposition. Call it before the voice starts. */
    void setStartEvent (const OrvaEvent& event, double uptimeOfController) noexcept;

    /** Lets the voice end with the kill fade. */
    void kill() noexcept;

    /** Ends its rest, and its buffer has again what it has played last. */
    void wake() noexcept;

    /** Multiplies the range of the voice's buffer by the kill fade. */
    void applyKillFade (int startSample, int numSamples) noexcept;

    /** Both take seconds; a time of 0 acts at once. */
    void fadeGainTo (float newGain, double seconds) noexcept;
    void fadePitchTo (double newFactor, double seconds) noexcept;

    /** Any thread: take the place of what the event says, from the next sub-block on. */
    void requestGainFactor (float newFactor) noexcept;
    void requestPitchFactor (float newFactor) noexcept;

    int getVoiceIndex() const noexcept                      { return voiceIndex; }
    bool isSounding() const noexcept                        { return isActive; }
    bool isBeingKilled() const noexcept                     { return killThisVoice; }
    bool isReleased() const noexcept                        { return isTailingOff; }

    /** In its buffer; below 0 before it has sounded. */
    int getLastSample() const noexcept                      { return lastSample; }

    /** Where in its buffer the voice has run out of sound (see `endSource`), or -1. */
    int getEndOfSource() const noexcept                     { return endOfSource; }
    double getStartUptime() const noexcept                  { return startUptime; }
    const OrvaEvent& getCurrentEvent() const noexcept       { return currentEvent; }
    ModulatorSynth& getOwnerSynth() const noexcept          { return *ownerSynth; }
    juce::AudioBuffer<float>& getVoiceBuffer() noexcept     { return voiceBuffer; }

    double getUptimeDelta() const noexcept                  { return uptimeDelta; }
    void setUptimeDelta (double newDelta) noexcept          { uptimeDelta = newDelta; }

protected:
    /** The voice's gain modulation, multiplied into `numChannels` channels of its buffer. */
    void applyGainModulation (int startSample, int numSamples, int numChannels = 2) noexcept;

    /** Runs the synthesiser's voice effects over the voice's buffer. */
    void applyVoiceEffects (int startSample, int numSamples);

    /** The last steps of a voice that rendered its left channel only: gain modulation, the right channel, voice effects. */
    void finishMonoBlock (int startSample, int numSamples);

    /** One factor for each sample from this one on, or nullptr when the pitch is constant. */
    const float* getPitchValues (int startSample) const noexcept;

    /** For `calculateBlock`: from this sample on the voice has nothing more to play, as at the end of a file. What its effects still
        hold is all that follows. */
    void endSource (int sample) noexcept                    { endOfSource = sample; }

    /** For `calculateBlock`: as long as nothing moves the voice, `goOn` can render what follows. */
    void letRest() noexcept                                 { isResting = true; }

    /** Adds the next samples to the output, with one more gain. Or returns false, and the output is as it was. */
    virtual bool goOn (juce::AudioBuffer<float>& /*output*/, int /*startSample*/, int /*numSamples*/, float /*gainOnTop*/)    { return false; }

    /** Writes the last samples that `goOn` has added into this range of the voice's buffer. */
    virtual void recall (int /*startSample*/, int /*numSamples*/, float /*gainOnTop*/)    {}

    double uptimeDelta = 0.0, startUptimeDelta = 0.0, voiceUptime = 0.0;
    int transposeAmount = 0;
    juce::AudioBuffer<float> voiceBuffer { 2, 0 };

private:
    friend class ModulatorSynth;

    void setCurrentEvent (const OrvaEvent&) noexcept;
    void applyRequestedFactors() noexcept;
    void applyEventGain (int startSample, int numSamples) noexcept;
    bool isPlaying() const noexcept;
    bool goesOn() const noexcept;
    bool isAudible (int startSample, int numSamples) const noexcept;
    bool isSourceAudible (int lastSampleOfRange) const noexcept;
    int findEndOfSound (int startSample, int numSamples) const noexcept;
    void fadeOutEffects (int startSample, int numSamples) noexcept;

    ModulatorSynth* const ownerSynth;
    const int voiceIndex;

    OrvaEvent currentEvent;
    double eventPitchFactor = 1.0;
    LinearRamp<float> gainFader { 1.0f };
    LinearRamp<double> pitchFader { 1.0 };
    int gainFadeLength = 0, pitchFadeLength = 0;

    static constexpr float noRequest = -1.0f;
    std::atomic<float> requestedGain { noRequest }, requestedPitch { noRequest };

    bool isActive = false, isTailingOff = false, killThisVoice = false;
    float killFadeLevel = 1.0f;
    double startUptime = std::numeric_limits<double>::max();
    int endOfSource = -1;

    // All that a voice at rest needs here: one line of the processor's cache instead of several
    int lastSample = -1, restLeft = 0;
    float eventGainFactor = 1.0f;
    bool isResting = false, bufferIsBehind = false;     // the voice's buffer lacks what was rendered at rest

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ModulatorSynthVoice)
};

} // namespace orva
