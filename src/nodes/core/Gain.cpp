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
void gain_impl<NV>::Voice::glideTo (float target, float share) noexcept
{
    const auto current = gain.getCurrentValue();
    gain.reset (juce::roundToInt (share * static_cast<float> (glideLength)));
    gain.setCurrentAndTargetValue (current);
    gain.setTargetValue (target);
}

template <int NV>
void gain_impl<NV>::setGain (double decibels)
{
    const auto gain = static_cast<float> (juce::Decibels::decibelsToGain (decibels));

    for (auto& voice : voices.getChanged())
    {
        if (voice.isStarting)
        {
            voice.gain.setCurrentAndTargetValue (gain);
        }
        else if (gain != voice.gain.getTargetValue())
        {
            voice.glideStart = voice.gain.getCurrentValue();
            voice.glideTo (gain);
        }
    }
}

template <int NV>
void gain_impl<NV>::setSmoothingTime (double milliseconds)
{
    smoothingTime = milliseconds * 0.001;

    for (auto& voice : voices.getChanged())
    {
        voice.glideLength = getGlideLength();

        if (const auto target = voice.gain.getTargetValue(); voice.gain.isSmoothing())
            voice.glideTo (target, (target - voice.gain.getCurrentValue()) / (target - voice.glideStart));
    }
}

template <int NV>
void gain_impl<NV>::prepare (const PrepareSpecs& specs)
{
    sampleRate = specs.sampleRate;
    voices.prepare (specs);

    for (auto& voice : voices.getAll())
    {
        voice.glideLength = getGlideLength();
        voice.gain.setCurrentAndTargetValue (voice.gain.getTargetValue());
    }
}

template <int NV>
void gain_impl<NV>::reset() noexcept
{
    const auto changed = voices.getChanged();
    const auto isOneVoice = changed.size() == 1, beginsElsewhere = isOneVoice && useResetValue.get() != 0.0f;

    for (auto& voice : changed)
    {
        const auto gain = voice.gain.getTargetValue();
        voice.glideStart = beginsElsewhere ? resetValue.get() : gain;
        voice.gain.setCurrentAndTargetValue (voice.glideStart);
        voice.glideTo (gain);
        voice.isStarting = isPolyphonic && isOneVoice && ! beginsElsewhere;
    }
}

template class gain_impl<1>;
template class gain_impl<numPolyVoices>;

NodeForms getGain()    { return makeForms<gain_impl<1>, gain_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
