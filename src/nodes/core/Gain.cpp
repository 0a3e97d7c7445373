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
    gainFactor = juce::Decibels::decibelsToGain (decibels);

    for (auto& smoother : smoothers.getChanged())
        smoother.setTargetValue (static_cast<float> (gainFactor));
}

template <int NV>
void gain_impl<NV>::setSmoothingTime (double milliseconds)
{
    smoothingTime = milliseconds * 0.001;

    if (sampleRate > 0.0)
        for (auto& smoother : smoothers.getChanged())
            smoother.reset (getRampLength());
}

template <int NV>
void gain_impl<NV>::prepare (const PrepareSpecs& specs)
{
    sampleRate = specs.sampleRate;
    smoothers.prepare (specs);

    for (auto& smoother : smoothers.getAll())
        smoother.reset (getRampLength());
}

template <int NV>
void gain_impl<NV>::reset() noexcept
{
    if (sampleRate == 0.0)
        return;

    const auto changed = smoothers.getChanged();
    const auto isOneVoice = changed.size() == 1;

    for (auto& smoother : changed)
    {
        smoother.reset (getRampLength());

        if (isOneVoice && useResetValue.get() != 0.0f)
        {
            smoother.setCurrentAndTargetValue (resetValue.get());
            smoother.setTargetValue (static_cast<float> (gainFactor));
        }
        else
        {
            smoother.setCurrentAndTargetValue (static_cast<float> (gainFactor));
        }
    }
}

template class gain_impl<1>;
template class gain_impl<numPolyVoices>;

NodeForms getGain()    { return makeForms<gain_impl<1>, gain_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
