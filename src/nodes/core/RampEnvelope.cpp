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
void ramp_envelope_impl<NV>::Voice::rampTo (float target, int numSamples) noexcept
{
    const auto current = gain.getCurrentValue();
    gain.reset (numSamples);
    gain.setCurrentAndTargetValue (current);
    gain.setTargetValue (target);
}

template <int NV>
void ramp_envelope_impl<NV>::setGate (double value)
{
    for (auto& voice : voices.getChanged())
    {
        voice.gate = value > 0.5 ? 1.0f : 0.0f;

        if (voice.gate != voice.gain.getTargetValue())
            voice.rampTo (voice.gate, getRampLength());
    }
}

template <int NV>
void ramp_envelope_impl<NV>::setRampTime (double milliseconds)
{
    rampTime = milliseconds * 0.001;

    for (auto& voice : voices.getChanged())
    {
        const auto target = voice.gain.getTargetValue();
        const auto rest = std::abs (target - voice.gain.getCurrentValue());
        voice.rampTo (target, static_cast<int> (rest * static_cast<float> (getRampLength())));
    }
}

template <int NV>
void ramp_envelope_impl<NV>::prepare (const PrepareSpecs& specs)
{
    sampleRate = specs.sampleRate;
    voices.prepare (specs);

    for (auto& voice : voices.getAll())
        voice.gain.reset (getRampLength());
}

template <int NV>
void ramp_envelope_impl<NV>::reset() noexcept
{
    for (auto& voice : voices.getChanged())
    {
        voice.gain.setCurrentAndTargetValue (0.0f);
        voice.rampTo (voice.gate, getRampLength());    // a gate that is shown as open opens again
    }
}

template <int NV>
void ramp_envelope_impl<NV>::handleOrvaEvent (const OrvaEvent& event) noexcept
{
    const auto gate = event.isNoteOn() ? 1.0f : 0.0f;

    if (auto& voice = voices.get(); useMidi.get() && event.isNoteOnOrOff() && gate != voice.gain.getTargetValue())
        voice.rampTo (gate, getRampLength());
}

template <int NV>
void ramp_envelope_impl<NV>::process (ProcessData& block) noexcept
{
    auto& gain = voices.get().gain;
    block.shouldReset = ! gain.isSmoothing() && gain.getTargetValue() == 0.0f;
    block.multiply (gain);
}

template class ramp_envelope_impl<1>;
template class ramp_envelope_impl<numPolyVoices>;

NodeForms getRampEnvelope()    { return makeForms<ramp_envelope_impl<1>, ramp_envelope_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
