#include "modules/modulators/SimpleEnvelope.h"
#include "core/modulation/ModulationChainBuffer.h"

namespace orva
{

static constexpr double endOfRelease = 0.0001;

const Attribute SimpleEnvelope::attributes[]
{
    { Attack,  "Attack",  5.0f,  attribute::set<&SimpleEnvelope::attackTime> ([] (auto& m, float value) { m.attackTime = juce::jmax (0.0f, value); }) },
    { Release, "Release", 10.0f, attribute::number<&SimpleEnvelope::releaseTime> },
    Attribute { LinearMode, "LinearMode", 1.0f, attribute::onAboveHalf<&SimpleEnvelope::linearMode> }.ifMissing (1.0f)
};

SimpleEnvelope::SimpleEnvelope (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), EnvelopeModulator (controller, id, voices, m)
{
    addAttributes (attributes);
    editorStateIds.add ("AttackChainShown");

    modChains.addChain (*this, "Attack Time Modulation", GainMode, ModulationChainBufferArray::ChainType::VoiceStartOnly);
    modChains.finalise();
    createStates();
}

std::unique_ptr<EnvelopeModulator::ModulatorState> SimpleEnvelope::createSubclassedState (int voiceIndex) const
{
    return std::make_unique<SimpleEnvelopeState> (voiceIndex);
}

//==============================================================================
void SimpleEnvelope::handleOrvaEvent (const OrvaEvent& event)
{
    EnvelopeModulator::handleOrvaEvent (event);
    modChains.handleEvent (event);
}

float SimpleEnvelope::startVoice (int voiceIndex)
{
    auto& state = getEnvelopeState (voiceIndex);

    if (isMonophonic() && ! restartsOnNoteOn())
        return static_cast<float> (state.value);

    // A shared state goes on from where it is.
    if (! isMonophonic())
        state.value = 0.0;

    auto& attackChain = modChains[0];
    attackChain.startVoice (voiceIndex);
    const auto attack = attackTime * attackChain.getConstantValue();

    state.attackStep = createStep (linearMode, toSteps (attack), 1.466337, 1.0, 1.3);
    state.phase = Phase::Attack;
    return attack > 0.0f ? static_cast<float> (state.value) : 1.0f;
}

void SimpleEnvelope::stopVoice (int voiceIndex)
{
    auto& state = getEnvelopeState (voiceIndex);

    if (releasesOnNoteOff() && state.phase != Phase::Idle)
        state.phase = Phase::Release;
}

void SimpleEnvelope::reset (int voiceIndex)
{
    if (isMonophonic())
        return;

    auto& state = getEnvelopeState (voiceIndex);
    state.phase = Phase::Idle;
    state.value = 0.0;
}

bool SimpleEnvelope::isPlaying (int voiceIndex) const
{
    return isMonophonic() || getEnvelopeState (voiceIndex).phase != Phase::Idle;
}

std::optional<float> SimpleEnvelope::getRestingValue (int voiceIndex) const
{
    if (getEnvelopeState (voiceIndex).phase == Phase::Sustain)
        return 1.0f;

    return {};
}

//==============================================================================
/** A movement over the full range that takes the given number of steps. A curve heads for a target beyond its end, which
    it passes after `logOfDistance` time constants. */
SimpleEnvelope::Step SimpleEnvelope::createStep (bool isLinear, double numSteps, double logOfDistance, double lineTarget, double curveTarget) noexcept
{
    if (! (numSteps > 0.0))
        return { 0.0, isLinear ? lineTarget : curveTarget };

    if (isLinear)
        return { 1.0, (lineTarget > 0.0 ? 1.0 : -1.0) / numSteps };

    const auto coefficient = std::exp (-logOfDistance / numSteps);
    return { coefficient, (1.0 - coefficient) * curveTarget };
}

void SimpleEnvelope::updateReleaseStep() noexcept
{
    const auto numSteps = toSteps (releaseTime);
    const bool isLinear = linearMode;

    if (numSteps != release.numSteps || isLinear != release.isLinear)
        release = { createStep (isLinear, numSteps, 9.210441, 0.0, -endOfRelease), numSteps, isLinear };
}

void SimpleEnvelope::calculateBlock (int startValue, int numValues)
{
    auto& state = getEnvelopeState (currentVoice);
    auto* values = getCalculatedValues() + startValue;
    updateReleaseStep();

    for (int i = 0; i < numValues; ++i)
    {
        if (state.phase == Phase::Attack)
        {
            state.value = state.attackStep.apply (state.value);

            if (state.value >= 1.0)
            {
                state.value = 1.0;
                state.phase = Phase::Sustain;
            }
        }
        else if (state.phase == Phase::Release)
        {
            state.value = release.step.apply (state.value);

            if (state.value <= endOfRelease)
            {
                state.value = 0.0;
                state.phase = Phase::Idle;
            }
        }
        else
        {
            // The rest of the range stays as it is.
            juce::FloatVectorOperations::fill (values + i, static_cast<float> (state.value), numValues - i);
            return;
        }

        values[i] = static_cast<float> (state.value);
    }
}

} // namespace orva
