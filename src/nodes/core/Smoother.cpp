#include "nodes/core/Smoother.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

template <int NV>
void smoother_impl<NV>::createParameters (ParameterList& list)
{
    list.add ({ "DefaultValue", { 0.0, 1.0, 0.01 }, 0.0, [this] (double v) { setDefaultValue (v); } });
    list.add ({ "SmoothingTime", rangeWithCentre (0.0, 2000.0, 0.1, 100.0), 100.0, [this] (double v) { setSmoothingTime (v); } });

    useMidi.initialise();
}

template <int NV>
void smoother_impl<NV>::setDefaultValue (double value)
{
    defaultValue = static_cast<float> (value);

    if (smoothingTime <= 0.0)
        reset();
}

template <int NV>
void smoother_impl<NV>::setSmoothingTime (double milliseconds)
{
    smoothingTime = milliseconds;

    for (auto& voice : voices.getChanged())
        voice.setTime (milliseconds);
}

template <int NV>
void smoother_impl<NV>::prepare (const PrepareSpecs& specs)
{
    isInFrames = specs.isInFrames;
    voices.prepare (specs);

    for (auto& voice : voices.getAll())
    {
        voice.smoother.prepare (specs.sampleRate);
        voice.setTime (smoothingTime);
    }
}

template <int NV>
void smoother_impl<NV>::reset() noexcept
{
    for (auto& voice : voices.getChanged())
        voice.smoother.reset (defaultValue);
}

template <int NV>
void smoother_impl<NV>::handleOrvaEvent (const OrvaEvent& event) noexcept
{
    if (useMidi.get() && event.isNoteOn())
        reset();
}

template <int NV>
void smoother_impl<NV>::Voice::setTime (double milliseconds) noexcept
{
    smoother.setTime (static_cast<float> (milliseconds));
    isActive = milliseconds != 0.0;
}

template <int NV>
void smoother_impl<NV>::Voice::sendCurrent() noexcept
{
    if (! std::isfinite (smoother.getCurrent()))
        smoother.reset (0.0f);

    value.set (smoother.getCurrent());
}

template <int NV>
void smoother_impl<NV>::process (ProcessData& block) noexcept
{
    auto& voice = voices.get();

    if (voice.isActive && block.numChannels > 0)
    {
        auto smoother = voice.smoother;     // stays in registers

        for (auto& sample : block.getChannel (0))
            if (const auto slow = smoother.next (sample); isInFrames)
                sample = slow;

        voice.smoother = smoother;
    }

    voice.sendCurrent();
}

template class smoother_impl<1>;
template class smoother_impl<numPolyVoices>;

NodeForms getSmoother()    { return makeForms<smoother_impl<1>, smoother_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
