#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/EnvelopeModulator.h"

namespace orva
{

/** Attack and release follow two curves; in between it stays where the first one ends. */
class TableEnvelope : public EnvelopeModulator,
                      public LookupTableProcessor
{
public:
    enum SpecialParameters
    {
        Attack = numEnvelopeParameters,    // ms
        Release                            // ms
    };

    TableEnvelope (MainController*, const juce::String& id, int numVoices, Mode, float attackTime = 20.0f, float releaseTime = 20.0f);

    juce::Identifier getType() const override       { return "TableEnvelope"; }
    juce::String getDescription() const override    { return "A Envelope that uses two Tables for the attack and release time."; }

    void handleOrvaEvent (const OrvaEvent&) override;
    float startVoice (int voiceIndex) override;
    void stopVoice (int voiceIndex) override;
    void reset (int voiceIndex) override;
    bool isPlaying (int voiceIndex) const override;
    void calculateBlock (int startValue, int numValues) override;

    /** The attack, then the release. */
    Table* getTable (int index) const override      { return index == 0 ? &attackTable : index == 1 ? &releaseTable : nullptr; }
    int getNumTables() const override               { return 2; }

private:
    static const Attribute attributes[];

    enum InternalChains
    {
        AttackTimeModulation,
        ReleaseTimeModulation
    };

    enum class Phase
    {
        Attack,
        Sustain,
        Retrigger,    // on the way back to the start of the attack
        Release,
        Idle
    };

    struct TableEnvelopeState : ModulatorState
    {
        using ModulatorState::ModulatorState;

        void begin (Phase newPhase) noexcept
        {
            phase = newPhase;
            position = 0.0;
        }

        Phase phase = Phase::Idle;
        float value = 0.0f, releaseStartValue = 1.0f;
        double position = 0.0;                          // the part of the phase that has passed
        float attackSpeed = 1.0f, releaseSpeed = 1.0f;
    };

    std::unique_ptr<ModulatorState> createSubclassedState (int voiceIndex) const override    { return std::make_unique<TableEnvelopeState> (voiceIndex); }
    TableEnvelopeState& getEnvelopeState (int voiceIndex) const noexcept    { return static_cast<TableEnvelopeState&> (getState (voiceIndex)); }

    static bool advance (TableEnvelopeState&, double milliseconds, float speed, double controlRate) noexcept;
    float getNextValue (TableEnvelopeState&) noexcept;
    void showPosition (const TableEnvelopeState&);
    void release (TableEnvelopeState&) noexcept;
    float getAttackEnd() const noexcept             { return attackTable.get (attackTable.getTableSize()); }
    bool endsInSilence() const noexcept             { return getAttackEnd() <= 0.01f; }

    mutable SampleLookupTable attackTable, releaseTable;
    Relaxed<float> attackTime, releaseTime;
    float shownPosition = -1.0f;    // audio thread
};

} // namespace orva
