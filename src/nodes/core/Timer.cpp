#include "nodes/core/Timer.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

template <int NV>
void TimerNode<NV>::createParameters (ParameterList& list)
{
    list.add ({ "Interval", { 0.0, 2000.0, 0.1 }, 500.0, [this] (double v) { setInterval (v); } });
    list.add ({ "Active", { 0.0, 1.0, 1.0 }, 500.0, [this] (double v) { setActive (v); } });    // on; stored graphs have this default

    callback.initialise();
    fillMode.initialise();
}

template <int NV>
void TimerNode<NV>::initialise (NodeBase& node)
{
    callback.initialise (&node, this);
    fillMode.initialise (&node, this);
}

template <int NV>
void TimerNode<NV>::setInterval (double milliseconds)
{
    for (auto& voice : voices.getChanged())
    {
        voice.milliseconds = milliseconds;
        voice.updateInterval (sampleRate);
    }
}

template <int NV>
void TimerNode<NV>::setActive (double value)
{
    const auto changed = voices.getChanged();

    for (auto& voice : changed)
    {
        if (voice.active != (value > 0.5) || changed.size() > 1)
            voice.numLeft = voice.interval;

        voice.active = value > 0.5;
    }
}

template <int NV>
void TimerNode<NV>::prepare (const PrepareSpecs& specs)
{
    sampleRate = specs.sampleRate;
    voices.prepare (specs);

    for (auto& voice : voices.getAll())
        voice.updateInterval (sampleRate);
}

template <int NV>
void TimerNode<NV>::reset() noexcept
{
    for (auto& voice : voices.getChanged())
    {
        voice.numLeft = voice.interval;
        voice.value = {};
    }
}

template <int NV>
void TimerNode<NV>::process (ProcessData& block) noexcept
{
    auto& voice = voices.get();

    if (! voice.active || block.size == 0)
        return;

    const auto fill = [&] (int start, int end)
    {
        if (fillMode.get())
            for (auto* channel : block.getChannels())
                juce::FloatVectorOperations::fill (channel + start, static_cast<float> (voice.value.get()), end - start);
    };

    if (block.size < voice.numLeft)
    {
        voice.numLeft -= block.size;
        return fill (0, block.size);
    }

    const auto firingSample = juce::jmax (0, voice.numLeft - 1);
    fill (0, firingSample);

    voice.value.set (callback.callWithDouble (0.0));
    voice.numLeft = juce::jmax (1, voice.interval - (block.size - firingSample - 1));
    fired = true;

    fill (firingSample, block.size);
}

template class TimerNode<1>;
template class TimerNode<numPolyVoices>;

NodeForms getTimer()    { return makeForms<TimerNode<1>, TimerNode<numPolyVoices>>(); }

} // namespace scriptnode::core
