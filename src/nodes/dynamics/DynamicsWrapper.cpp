#include "nodes/dynamics/DynamicsWrapper.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/dynamics/DynamicsNodes.h"

namespace scriptnode::dynamics
{

template <typename Processor, int NV>
void dynamics_wrapper<Processor, NV>::createParameters (ParameterList& list)
{
    list.add ({ "Threshhold", rangeWithCentre (-100.0, 0.0, 0.1, -12.0), 0.0, [this] (double v) { setThreshold (v); } });    // stored like this
    list.add ({ "Attack", rangeWithCentre (0.0, 250.0, 0.1, 50.0), 50.0, [this] (double v) { setAttack (v); } });
    list.add ({ "Release", rangeWithCentre (0.0, 250.0, 0.1, 50.0), 50.0, [this] (double v) { setRelease (v); } });
    list.add ({ "Ratio", rangeWithCentre (1.0, 32.0, 0.1, 4.0), 1.0, [this] (double v) { setRatio (v); } });
}

template <typename Processor, int NV>
void dynamics_wrapper<Processor, NV>::process (ProcessData& block) noexcept
{
    if (block.numChannels == 0 || (isInFrames && block.numChannels > 2))
        return;

    auto& processor = processors.get();
    auto* left = block.data[0];
    auto* right = block.data[block.numChannels > 1 ? 1 : 0];

    for (int i = 0; i < block.size; ++i)
    {
        double l = left[i], r = right[i];
        processor.process (l, r);
        right[i] = static_cast<float> (r);
        left[i] = static_cast<float> (l);
    }

    // After an infinite sample a compressor or limiter would never come back; a gate without gain is closed anyway
    if (! (processor.getCurrentGain() > 0.0))
        processor.initRuntime();
}

using namespace chunkware_simple;

template class dynamics_wrapper<SimpleGate>;
template class dynamics_wrapper<SimpleGate, numPolyVoices>;
template class dynamics_wrapper<SimpleComp>;
template class dynamics_wrapper<SimpleComp, numPolyVoices>;
template class dynamics_wrapper<SimpleLimit>;

NodeForms getGate()          { return makeForms<dynamics_wrapper<SimpleGate>, dynamics_wrapper<SimpleGate, numPolyVoices>, BypassTime::Fixed>(); }
NodeForms getCompressor()    { return makeForms<dynamics_wrapper<SimpleComp>, dynamics_wrapper<SimpleComp, numPolyVoices>, BypassTime::Fixed>(); }
NodeForms getLimiter()       { return makeForms<dynamics_wrapper<SimpleLimit>, void, BypassTime::Fixed>(); }      // its lines are too long for 256 voices

} // namespace scriptnode::dynamics
