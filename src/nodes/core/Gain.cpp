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
        voice.isStarting ? voice.gain.jumpTo (gain) : voice.gain.glideTo (gain);
}

template <int NV>
void gain_impl<NV>::reset() noexcept
{
    const auto changed = voices.getChanged();
    const auto isOneVoice = changed.size() == 1, beginsElsewhere = isOneVoice && useResetValue.get() != 0.0f;

    for (auto& voice : changed)
    {
        const auto gain = voice.gain.getTarget();
        voice.gain.jumpTo (beginsElsewhere ? resetValue.get() : gain);
        voice.gain.glideTo (gain);
        voice.isStarting = isPolyphonic && isOneVoice && ! beginsElsewhere;
    }
}

template class gain_impl<1>;
template class gain_impl<numPolyVoices>;

NodeForms getGain()    { return makeForms<gain_impl<1>, gain_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
