#include "nodes/containers/ModulationChainNode.h"

namespace scriptnode
{

void ModulationChainNode::prepare (const PrepareSpecs& specs)    { silence.resize (static_cast<size_t> (getChildBlockSize (specs))); }

void ModulationChainNode::reset()
{
    resetChildren();
    numFramesToWait = 0;
}

void ModulationChainNode::process (ProcessData& data)
{
    if (isBypassed())
        return;

    const auto size = data.size / downsampling;
    std::fill_n (silence.begin(), size, 0.0f);

    auto* channel = silence.data();
    ProcessData block { &channel, 1, size, data.eventBuffer, data.shouldReset };
    processChildren (block);
    data.shouldReset = block.shouldReset;
}

void ModulationChainNode::processSingle (float*, int)
{
    if (isBypassed() || numFramesToWait-- > 1)
        return;

    numFramesToWait = downsampling;
    auto silentFrame = 0.0f;
    processChildrenSingle (&silentFrame, 1);
}

} // namespace scriptnode
