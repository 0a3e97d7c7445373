#pragma once

#include "core/modulation/EnvelopeModulator.h"

namespace orva
{

/** Rises to 1 in the attack time, and falls to 0 in the release time when the note ends. */
class SimpleEnvelope : public EnvelopeModulator
{
public:
    enum SpecialParameters
    {
        Attack = numEnvelopeParameters,    // ms
        Release,                           // ms
        LinearMode
    };

    SimpleEnvelope (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override       { return "SimpleEnvelope"; }
    juce::String getDescription() const override    { return "The most simple envelope (only attack and release)."; }

    void handleOrvaEvent (const OrvaEvent&) override;
    float startVoice (int voiceIndex) override;
    void stopVoice (int voiceIndex) override;
    void reset (int voiceIndex) override;
    bool isPlaying (int voiceIndex) const override;
    std::optional<float> getRestingValue (int voiceIndex) const override;
    void calculateBlock (int startValue, int numValues) override;

private:
    static const Attribute attributes[];

    enum class Phase
    {
        Attack,
        Sustain,
        Release,
        Idle
    };

    /** A step of a straight or an exponential movement. Steps of slow movements are too short for a float. */
    struct Step
    {
        double apply (double value) const noexcept  { return value * coefficient + offset; }

        double coefficient = 1.0, offset = 1.0;
    };

    static Step createStep (bool isLinear, double numSteps, double logOfDistance, double lineTarget, double curveTarget) noexcept;

    struct SimpleEnvelopeState : ModulatorState
    {
        using ModulatorState::ModulatorState;

        Phase phase = Phase::Idle;
        double value = 0.0;
        Step attackStep;
    };

    std::unique_ptr<ModulatorState> createSubclassedState (int voiceIndex) const override;
    SimpleEnvelopeState& getEnvelopeState (int voiceIndex) const noexcept    { return static_cast<SimpleEnvelopeState&> (getState (voiceIndex)); }
    void updateReleaseStep() noexcept;
    double toSteps (float milliseconds) const noexcept    { return milliseconds * 0.001 * getControlRate(); }

    Relaxed<float> attackTime { 5.0f }, releaseTime { 10.0f };
    Relaxed<bool> linearMode { true };

    // Audio thread: the release of all voices, and what it was computed from
    struct ReleaseSegment
    {
        Step step;
        double numSteps = -1.0;
        bool isLinear = true;
    };

    ReleaseSegment release;
};

} // namespace orva
