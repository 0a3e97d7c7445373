#include "nodes/core/Gain.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

template <int NV>
void gain_impl<NV>::createParameters (ParameterList& list)
{
    list.add ({ "Gain", rangeWithCentre (-100.0, 0.0, 0.1, -12.0), 0.0, [this] (double v) { setGain (v); } });
    list.add ({ "Smoothing", rangeWithCentre (0.0, 1000.0, 0.1, 100.0), 20.0, [this] (double v) { setSmoothingTime (v); } });

    resetValue.initialise();
    useResetValue.initialise();
}

template <int NV>
void gain_impl<NV>::initialise (NodeBase& node)
{
    resetValue.initialise (&node, this);
    useResetValue.initialise (&node, this);
}

template <int NV>
void gain_impl<NV>::setGain (double decibels)
{
    const auto gain = static_cast<float> (juce::Decibels::decibelsToGain (decibels));

    for (auto& voice : voices.getChanged())
        voice.isStarting ? voice.gain.setCurrentAndTargetValue (gain) : voice.gain.setTargetValue (gain);
}

template <int NV>
void gain_impl<NV>::setSmoothingTime (double milliseconds)
{
    smoothingTime = milliseconds * 0.001;

    if (sampleRate > 0.0)
        for (auto& voice : voices.getChanged())
        {
            const auto current = voice.gain.getCurrentValue(), target = voice.gain.getTargetValue();
            voice.gain.reset (getRampLength());
            voice.gain.setCurrentAndTargetValue (current);
            voice.gain.setTargetValue (target);
        }
}

template <int NV>
void gain_impl<NV>::prepare (const PrepareSpecs& specs)
{
    sampleRate = specs.sampleRate;
    voices.prepare (specs);

    for (auto& voice : voices.getAll())
        voice.gain.reset (getRampLength());
}

template <int NV>
void gain_impl<NV>::reset() noexcept
{
    if (sampleRate == 0.0)
        return;

    const auto changed = voices.getChanged();
    const auto isOneVoice = changed.size() == 1, beginsElsewhere = isOneVoice && useResetValue.get() != 0.0f;

    for (auto& voice : changed)
    {
        const auto gain = voice.gain.getTargetValue();
        voice.gain.reset (getRampLength());         // and stands there
        voice.isStarting = isPolyphonic && isOneVoice && ! beginsElsewhere;

        if (beginsElsewhere)
        {
            voice.gain.setCurrentAndTargetValue (resetValue.get());
            voice.gain.setTargetValue (gain);
        }
    }
}

template class gain_impl<1>;
template class gain_impl<numPolyVoices>;

NodeForms getGain()    { return makeForms<gain_impl<1>, gain_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
