#include "nodes/fx/BitCrush.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/fx/FxNodes.h"

namespace scriptnode::fx
{

static void crush (float* samples, int numSamples, float stepsPerUnit) noexcept
{
    const auto step = 1.0f / stepsPerUnit;

    for (int i = 0; i < numSamples; ++i)
        samples[i] = std::ceil (samples[i] * stepsPerUnit) * step - 0.5f * step;
}

template <int NV>
void bitcrush_impl<NV>::createParameters (ParameterList& list)
{
    list.add ({ "Bit Depth", { 4.0, 16.0, 0.1 }, 16.0, [this] (double v) { setBitDepth (v); } });
}

template <int NV>
void bitcrush_impl<NV>::setBitDepth (double bits)
{
    stepsPerUnit.set (std::exp2 (juce::jlimit (1.0f, 16.0f, static_cast<float> (bits))));
}

template <int NV>
void bitcrush_impl<NV>::process (ProcessData& block) noexcept
{
    for (auto* channel : block.getChannels())
        crush (channel, block.size, stepsPerUnit.get());
}

template class bitcrush_impl<1>;
template class bitcrush_impl<numPolyVoices>;

NodeForms getBitCrush()    { return makeForms<bitcrush_impl<1>, bitcrush_impl<numPolyVoices>>(); }

} // namespace scriptnode::fx
