#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/EnvelopeModulator.h"
#include "dsp/ControlSmoother.h"

namespace orva
{

/** Each voice moves from one level to another, and from there to a MIDI controller, which it follows until the note ends.

    Instruments rely on two of its ways: hold and decay take eight times their setting, and the note-off ends the voice. */
class CCEnvelope : public EnvelopeModulator,
                   public LookupTableProcessor
{
public:
    enum SpecialParameters
    {
        UseTable = numEnvelopeParameters,
        ControllerNumber,    // as in ControlModulator
        SmoothTime,          // ms
        DefaultValue,        // 0 to 127
        StartLevel,          // dB
        HoldTime,            // ms
        EndLevel,            // dB
        FixedNoteOff,        // has no effect
        DecayTime            // ms
    };

    CCEnvelope (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override       { return "CCEnvelope"; }
    juce::String getDescription() const override    { return "deprecated"; }

    /** It has no monophonic mode. */
    void setInternalAttribute (int index, float value) override;

    void restoreFromValueTree (const juce::ValueTree&) override;

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void handleOrvaEvent (const OrvaEvent&) override;
    float startVoice (int voiceIndex) override;
    void stopVoice (int voiceIndex) override;
    void reset (int voiceIndex) override;
    bool isPlaying (int voiceIndex) const override;
    void calculateBlock (int startValue, int numValues) override;

    Table* getTable (int) const override            { return &table; }

private:
    static const Attribute attributes[];

    enum InternalChains
    {
        StartLevelModulation,
        HoldTimeModulation,
        EndLevelModulation,
        DecayTimeModulation
    };

    struct CCEnvelopeState : ModulatorState
    {
        using ModulatorState::ModulatorState;

        bool isPlaying = false;
        float startLevel = 1.0f, endLevel = 1.0f, value = 1.0f;
        int holdLength = 0, decayLength = 0, position = 0;    // in control values
        ControlSmoother controller;
    };

    std::unique_ptr<ModulatorState> createSubclassedState (int voiceIndex) const override    { return std::make_unique<CCEnvelopeState> (voiceIndex); }
    CCEnvelopeState& getEnvelopeState (int voiceIndex) const noexcept    { return static_cast<CCEnvelopeState&> (getState (voiceIndex)); }

    bool isTableInUse() const override    { return useTable; }
    void attributeChanged (int index) override;
    void setInputValue (float) noexcept;
    float getTarget() const noexcept;
    static float getNextValue (CCEnvelopeState&, float controllerValue) noexcept;

    mutable SampleLookupTable table;
    Relaxed<bool> useTable { false }, fixedNoteOff { true };
    Relaxed<int> controllerNumber { 1 };
    Relaxed<float> smoothTime { 200.0f }, defaultValue { 0.0f };
    Relaxed<float> startLevel { 1.0f }, endLevel { 1.0f };
    Relaxed<float> holdTime { 20.0f }, decayTime { 20.0f };
    Relaxed<float> inputValue { 0.0f };
    std::atomic<bool> startsAnew { true };      // then there is nothing to glide from

    // Audio thread
    float smoothedValue = 0.0f;    // where voices that start now find the controller
    float shownInputValue = -1.0f;
};

} // namespace orva
