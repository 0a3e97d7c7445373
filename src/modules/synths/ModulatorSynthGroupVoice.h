#pragma once

#include "modules/synths/ModulatorSynthGroup.h"

namespace orva
{

/** A note of a group: the voices that it has started in the children. */
class ModulatorSynthGroupVoice : public ModulatorSynthVoice
{
public:
    explicit ModulatorSynthGroupVoice (ModulatorSynthGroup&);

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void startNote (int midiNoteNumber, float velocity, juce::SynthesiserSound*, int pitchWheel) override;
    void stopNote (float velocity, bool allowTailOff) override;
    void calculateBlock (int startSample, int numSamples) override;
    void resetVoice() override;

    int countChildVoices() const noexcept       { return numChildVoices; }

    /** Ends the voices of a child that leaves the group. */
    void resetVoicesOf (ModulatorSynth&);

private:
    /** A child's voice, as long as it plays the event for which it was started. */
    struct ChildVoice
    {
        bool isPlaying() const noexcept     { return voice->isSounding() && voice->getCurrentEvent() == event; }
        bool hasFadedOut() const noexcept   { return synth->isSoftBypassed() && lastGains[0].value_or (0.0f) == 0.0f && lastGains[1].value_or (0.0f) == 0.0f; }

        ModulatorSynth* synth;
        ModulatorSynthVoice* voice;
        OrvaEvent event;
        int unisonIndex;                    // or `fmModulator`

        double detuneFactor = 1.0;
        std::array<float, 2> unisonGains { 1.0f, 1.0f };
        std::array<std::optional<float>, 2> lastGains {};   // none yet
    };

    static constexpr int fmModulator = -1, maxChildVoices = 128;

    void startVoicesOf (ModulatorSynth&, int unisonIndex);
    void updateUnison (float detune, float spread) noexcept;
    bool renderFmModulator (int startSample, int numSamples);
    void renderChildVoice (ChildVoice&, const float* fmFactors, int startSample, int numSamples);
    void mixChildVoice (ChildVoice&, bool isFirst, int startSample, int numSamples) noexcept;
    void forgetFinishedVoices() noexcept;

    ModulatorSynthGroup& group;
    std::array<ChildVoice, maxChildVoices> childVoices;
    Relaxed<int> numChildVoices { 0 };      // displays count them
    int numUnisonVoices = 1;
    float lastDetune = 0.0f, lastSpread = 0.0f;
    bool usesFm = false;
    std::vector<float> fmValues;
    juce::Random random;
};

} // namespace orva
