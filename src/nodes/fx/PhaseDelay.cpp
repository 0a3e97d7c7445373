#include "nodes/fx/PhaseDelay.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/fx/FxNodes.h"

namespace scriptnode::fx
{

template <int NV>
void phase_delay_impl<NV>::createParameters (ParameterList& list)
{
    list.add ({ "Frequency", rangeWithCentre (20.0, 20000.0, 0.1, 1000.0), 400.0, [this] (double v) { setFrequency (v); } });
}

template <int NV>
void phase_delay_impl<NV>::setFrequency (double hertz)
{
    for (auto& voice : voices.getChanged())
    {
        voice.frequency = juce::jlimit (0.0, 1.0e6, hertz);
        voice.updateCoefficient (halfSampleRate);
    }
}

template <int NV>
void phase_delay_impl<NV>::prepare (const PrepareSpecs& specs)
{
    halfSampleRate = specs.sampleRate * 0.5;
    voices.prepare (specs);

    for (auto& voice : voices.getAll())
        voice.updateCoefficient (halfSampleRate);
}

template <int NV>
void phase_delay_impl<NV>::reset() noexcept
{
    for (auto& voice : voices.getChanged())
        voice.states.fill (0.0f);
}

template <int NV>
void phase_delay_impl<NV>::Voice::filter (float* samples, int numSamples, int channel) noexcept
{
    auto state = states[static_cast<size_t> (channel)];

    for (int i = 0; i < numSamples; ++i)
    {
        const auto input = samples[i];
        samples[i] = state - input * coefficient;
        state = samples[i] * coefficient + input;
    }

    states[static_cast<size_t> (channel)] = std::isfinite (state) ? state : 0.0f;
}

template <int NV>
void phase_delay_impl<NV>::process (ProcessData& block) noexcept
{
    for (int i = 0; i < juce::jmin (2, block.numChannels); ++i)
        voices.get().filter (block.data[i], block.size, i);
}

template class phase_delay_impl<1>;
template class phase_delay_impl<numPolyVoices>;

NodeForms getPhaseDelay()    { return makeForms<phase_delay_impl<1>, phase_delay_impl<numPolyVoices>>(); }

} // namespace scriptnode::fx
