#include "modules/modulators/TableEnvelope.h"
#include "core/modulation/ModulationChainBuffer.h"

namespace orva
{

const Attribute TableEnvelope::attributes[]
{
    { Attack,  "Attack",  20.0f, attribute::number<&TableEnvelope::attackTime> },
    { Release, "Release", 20.0f, attribute::number<&TableEnvelope::releaseTime> }
};

TableEnvelope::TableEnvelope (MainController* controller, const juce::String& id, int voices, Mode m, float attack, float release)
    : Modulation (m), EnvelopeModulator (controller, id, voices, m), LookupTableProcessor (controller, { "AttackTableData", "ReleaseTableData" }), attackTime (attack), releaseTime (release)
{
    addAttributes (attributes);

    for (auto* name : { "AttackChainShown", "ReleaseChainShown" })
        editorStateIds.add (name);

    for (auto* name : { "AttackTime Modulation", "ReleaseTime Modulation" })
        modChains.addChain (*this, name, GainMode, ModulationChainBufferArray::ChainType::VoiceStartOnly);

    modChains.finalise();
    createStates();

    const auto createTimeText = [this] (Relaxed<float> TableEnvelope::* time)
    {
        return [weakThis = WeakReference<Processor> (this), time] (float x)
        {
            const auto* envelope = static_cast<const TableEnvelope*> (weakThis.get());
            return envelope != nullptr ? juce::String (juce::roundToInt (x * (envelope->*time).get())) + " ms" : juce::String();
        };
    };

    attackTable.xConverter = createTimeText (&TableEnvelope::attackTime);
    releaseTable.xConverter = createTimeText (&TableEnvelope::releaseTime);

    releaseTable.setGraphPoints ({ Table::GraphPoint { 0.0f, 1.0f, 0.5f }, Table::GraphPoint { 1.0f, 0.0f, 0.5f } });
    attackTable.fillLookUpTable();
    releaseTable.fillLookUpTable();
}

//==============================================================================
void TableEnvelope::handleOrvaEvent (const OrvaEvent& event)
{
    EnvelopeModulator::handleOrvaEvent (event);
    modChains.handleEvent (event);
}

float TableEnvelope::startVoice (int voiceIndex)
{
    auto& state = getEnvelopeState (voiceIndex);

    if (! restartsOnNoteOn())
        return state.value;

    const auto getSpeed = [&] (InternalChains index)
    {
        auto& chain = modChains[index];
        chain.startVoice (voiceIndex);
        return 1.0f / juce::jmax (0.001f, chain.getConstantValue());
    };

    state.attackSpeed = getSpeed (AttackTimeModulation);
    state.releaseSpeed = getSpeed (ReleaseTimeModulation);

    if (attackTime <= 0.0f || state.attackSpeed > 998.0f)
    {
        state.value = endsInSilence() ? 1.0f : getAttackEnd();
        state.begin (Phase::Sustain);
    }
    else
    {
        state.begin (isMonophonic() && getNumHeldKeys() > 1 ? Phase::Retrigger : Phase::Attack);
    }

    return getNextValue (state);
}

void TableEnvelope::stopVoice (int voiceIndex)
{
    if (auto& state = getEnvelopeState (voiceIndex); releasesOnNoteOff() && state.phase != Phase::Idle)
        release (state);
}

void TableEnvelope::release (TableEnvelopeState& state) noexcept
{
    state.releaseStartValue = state.value;
    state.begin (Phase::Release);
}

void TableEnvelope::reset (int voiceIndex)
{
    if (isMonophonic())
        return;

    auto& state = getEnvelopeState (voiceIndex);
    state.begin (Phase::Idle);
    state.value = 0.0f;
}

bool TableEnvelope::isPlaying (int voiceIndex) const
{
    return isMonophonic() || getEnvelopeState (voiceIndex).phase != Phase::Idle;
}

//==============================================================================
/** False at the end of a phase. When its time changes meanwhile, it goes on from where it is, at another pace. */
bool TableEnvelope::advance (TableEnvelopeState& state, double milliseconds, float speed, double controlRate) noexcept
{
    const auto numValues = std::floor (milliseconds * 0.001 * controlRate);
    state.position += numValues > 0.0 ? speed / numValues : 1.0;
    return state.position * numValues < numValues - 1.0;
}

float TableEnvelope::getNextValue (TableEnvelopeState& state) noexcept
{
    switch (state.phase)
    {
        case Phase::Attack:
        {
            state.value = attackTable.getInterpolatedValue (state.position * 512.0);

            if (advance (state, attackTime, state.attackSpeed, getControlRate()))
                break;

            // A voice whose attack ends in silence is over.
            if (! isMonophonic() && endsInSilence())
            {
                release (state);
                break;
            }

            state.value = getAttackEnd();
            state.begin (Phase::Sustain);
            break;
        }

        case Phase::Retrigger:
        {
            constexpr auto step = 0.005f;
            const auto target = attackTable.get (0);

            if (std::abs (target - state.value) > step)
            {
                state.value += state.value < target ? step : -step;
                break;
            }

            state.value = target;
            state.begin (Phase::Attack);
            break;
        }

        case Phase::Release:
        {
            if (advance (state, releaseTime, state.releaseSpeed, getControlRate()))
            {
                state.value = state.releaseStartValue * releaseTable.getInterpolatedValue (state.position * 512.0);
                break;
            }

            state.value = 0.0f;
            state.begin (Phase::Idle);
            break;
        }

        case Phase::Sustain:
        case Phase::Idle:
            break;
    }

    return state.value;
}

void TableEnvelope::calculateBlock (int startValue, int numValues)
{
    auto& state = getEnvelopeState (currentVoice);
    auto* values = getCalculatedValues() + startValue;

    for (int i = 0; i < numValues; ++i)
        values[i] = getNextValue (state);

    if (isCurrentVoiceLastStarted())
        showPosition (state);
}

void TableEnvelope::showPosition (const TableEnvelopeState& state)
{
    const auto isInAttack = state.phase == Phase::Attack || state.phase == Phase::Sustain;
    const auto position = state.phase == Phase::Sustain ? 1.0f : static_cast<float> (state.position);

    if (position != shownPosition)
    {
        shownPosition = position;
        sendTableIndexChangeMessage (false, isInAttack ? &attackTable : &releaseTable, juce::jlimit (0.0f, 1.0f, position));
    }
}

} // namespace orva
