#include "nodes/core/Sequencer.h"
#include "core/data/SliderPackProcessor.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace scriptnode
{

template <int NV>
void seq_impl<NV>::initialise (NodeBase& node)
{
    owner = dynamic_cast<SliderPackProcessor*> (node.getScriptProcessor());
}

template <int NV>
void seq_impl<NV>::createParameters (ParameterList& list)
{
    const auto numPacks = owner != nullptr ? juce::jmax (1, owner->getNumSliderPacks()) : 1;
    list.add ({ "SliderPack", { 0.0, static_cast<double> (numPacks), 1.0 }, 0.0, [this] (double v) { setSliderPack (v); } });
}

template <int NV>
void seq_impl<NV>::setSliderPack (double index)
{
    for (auto& voice : voices.getChanged())
    {
        voice.packIndex = index > -1.0 ? static_cast<int> (juce::jmin (index, 1.0e6)) : -1;
        voice.pack = nullptr;
    }
}

template <int NV>
SliderPackData* seq_impl<NV>::findSliderPack (int index) const noexcept
{
    return owner != nullptr && index < owner->getNumSliderPacks() ? owner->getSliderPackData (index) : nullptr;
}

template <int NV>
void seq_impl<NV>::reset() noexcept
{
    for (auto& voice : voices.getChanged())
    {
        voice.step = -1;
        voice.value.set (0.0);
    }
}

template <int NV>
void seq_impl<NV>::process (ProcessData& block) noexcept
{
    auto& voice = voices.get();

    if (voice.pack == nullptr)
        voice.pack = findSliderPack (voice.packIndex);

    if (voice.pack == nullptr)
        return;

    const auto slider = voice.pack->tryGetSliderAt (juce::jlimit (0.0, 0.999999, static_cast<double> (block.getPeak())));

    if (slider && (slider->index != voice.step || slider->value != voice.value.get()))
    {
        voice.step = slider->index;
        voice.value.set (slider->value);
        voice.pack->setDisplayedIndex (voice.step);
    }

    block.fill (static_cast<float> (voice.value.get()));
}

template class seq_impl<1>;
template class seq_impl<numPolyVoices>;

namespace core
{
    NodeForms getSequencer()    { return makeForms<seq_impl<1>, seq_impl<numPolyVoices>>(); }
}

} // namespace scriptnode
