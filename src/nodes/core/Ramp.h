#pragma once

#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::core
{

/** Rises to 1 again and again; adds that to all channels and sends it to its targets. */
template <int NV>
class ramp_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;
    static constexpr bool isModulationSource = true;

    ramp_impl()    { setPeriodTime (100.0); }

    /** In milliseconds, from 0 to 1. */
    void setPeriodTime (double milliseconds);

    /** Where it starts again, from 0 to 1. */
    void setLoopStart (double value);

    void createParameters (ParameterList&) override;
    void initialise (NodeBase& node) override              { useMidi.initialise (&node, this); }
    int getExtraHeight() const override                    { return 60; }

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void forgetInput() noexcept {}
    void handleOrvaEvent (const OrvaEvent&) noexcept;
    void process (ProcessData&) noexcept;
    void skip (double numSamples) noexcept                 { voices.get().phase += numSamples * voices.get().increment; }

    bool checkModulationValue (double& value) noexcept
    {
        value = voices.get().value;
        return true;
    }

    /** Note-ons begin a new period. */
    NodePropertyT<bool> useMidi { "UseMidi", true };

private:
    struct Voice
    {
        double phase = 0.0, increment = 0.0, loopStart = 0.0, value = 0.0;
    };

    double getIncrement() const noexcept;

    double sampleRate = 44100.0, periodTime = 100.0;
    VoiceData<Voice, NV> voices;
};

} // namespace scriptnode::core
