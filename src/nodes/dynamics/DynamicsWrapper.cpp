#include "nodes/dynamics/DynamicsWrapper.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/dynamics/DynamicsNodes.h"

namespace scriptnode::dynamics
{

template <typename Processor>
void dynamics_wrapper<Processor>::createParameters (ParameterList& list)
{
    list.add ({ "Threshhold", rangeWithCentre (-100.0, 0.0, 0.1, -12.0), 0.0, [this] (double v) { setThreshold (v); } });    // stored like this
    list.add ({ "Attack", rangeWithCentre (0.0, 250.0, 0.1, 50.0), 50.0, [this] (double v) { setAttack (v); } });
    list.add ({ "Release", rangeWithCentre (0.0, 250.0, 0.1, 50.0), 50.0, [this] (double v) { setRelease (v); } });
    list.add ({ "Ratio", rangeWithCentre (1.0, 32.0, 0.1, 4.0), 1.0, [this] (double v) { setRatio (v); } });
}

template <typename Processor>
void dynamics_wrapper<Processor>::process (ProcessData& block) noexcept
{
    if (block.numChannels == 0 || (isInFrames && block.numChannels > 2))
        return;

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

template class dynamics_wrapper<chunkware_simple::SimpleGate>;
template class dynamics_wrapper<chunkware_simple::SimpleComp>;
template class dynamics_wrapper<chunkware_simple::SimpleLimit>;

NodeForms getGate()          { return makeForms<dynamics_wrapper<chunkware_simple::SimpleGate>, void, BypassTime::Fixed>(); }
NodeForms getCompressor()    { return makeForms<dynamics_wrapper<chunkware_simple::SimpleComp>, void, BypassTime::Fixed>(); }
NodeForms getLimiter()       { return makeForms<dynamics_wrapper<chunkware_simple::SimpleLimit>, void, BypassTime::Fixed>(); }

} // namespace scriptnode::dynamics
