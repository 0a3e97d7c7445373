#include "nodes/core/RampEnvelope.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

template <int NV>
void ramp_envelope_impl<NV>::createParameters (ParameterList& list)
{
    list.add ({ "Gate", { "Off", "On" }, 0.0, [this] (double v) { setGate (v); } });
    list.add ({ "Ramp Time", { 0.0, 2000.0, 0.1 }, 0.0, [this] (double v) { setRampTime (v); } });

    useMidi.initialise();
}

template <int NV>
void ramp_envelope_impl<NV>::setGate (double value)
{
    for (auto& ramp : ramps.getChanged())
        ramp.setTargetValue (value > 0.5 ? 1.0f : 0.0f);
}

template <int NV>
void ramp_envelope_impl<NV>::setRampTime (double milliseconds)
{
    rampTime = milliseconds * 0.001;

    if (sampleRate > 0.0)
        for (auto& ramp : ramps.getChanged())
            ramp.reset (getRampLength());
}

template <int NV>
void ramp_envelope_impl<NV>::prepare (const PrepareSpecs& specs)
{
    sampleRate = specs.sampleRate;
    ramps.prepare (specs);

    for (auto& ramp : ramps.getAll())
        ramp.reset (getRampLength());
}

template <int NV>
void ramp_envelope_impl<NV>::reset() noexcept
{
    for (auto& ramp : ramps.getChanged())
        ramp.setCurrentAndTargetValue (0.0f);
}

template <int NV>
void ramp_envelope_impl<NV>::handleOrvaEvent (const OrvaEvent& event) noexcept
{
    if (useMidi.get() && event.isNoteOnOrOff())
        ramps.get().setTargetValue (event.isNoteOn() ? 1.0f : 0.0f);
}

template <int NV>
void ramp_envelope_impl<NV>::process (ProcessData& block) noexcept
{
    auto& ramp = ramps.get();
    block.shouldReset = ! ramp.isSmoothing() && ramp.getTargetValue() == 0.0f;
    block.multiply (ramp);
}

template class ramp_envelope_impl<1>;
template class ramp_envelope_impl<numPolyVoices>;

NodeForms getRampEnvelope()    { return makeForms<ramp_envelope_impl<1>, ramp_envelope_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
