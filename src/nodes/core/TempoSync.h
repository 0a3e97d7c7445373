#pragma once

#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::core
{

/** Sends the length of a note in milliseconds, or its frequency. */
class tempo_sync : public OrvaDspBase
{
public:
    static constexpr bool hasState = false;
    static constexpr bool isModulationSource = true;

    /** An index of TempoSyncTable. */
    void setTempo (double index);

    /** 1 to 32 notes. */
    void setMultiplier (double value);

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    int getExtraHeight() const override            { return 24; }

    void prepare (const PrepareSpecs& specs)       { voices.prepare (specs); }
    void reset() noexcept                          { voices.change ([] (auto& voice) { voice.lastSent = 0.0; }); }
    void process (ProcessData&) noexcept {}
    bool checkModulationValue (double& value) noexcept;

    /** In milliseconds, at the present tempo. */
    double getDuration() const noexcept;

    /** Send hertz in place of milliseconds. */
    NodePropertyT<bool> useFreqDomain { "UseFreqDomain", false };

private:
    struct Voice
    {
        Relaxed<int> tempoIndex = 8;
        Relaxed<double> multiplier = 1.0;
        double lastSent = 0.0;
    };

    const Relaxed<double>* beatsPerMinute = nullptr;
    VoiceData<Voice, numPolyVoices> voices;
};

} // namespace scriptnode::core
