#include "nodes/containers/ModulationChainNode.h"

namespace scriptnode
{

/** The silent channel is there even if the container has none. */
NodeContainer::Playing ModulationChainNode::arrange (const PrepareSpecs& own) const
{
    auto result = SerialNode::arrange (own);

    for (auto& child : result.children)
        child.specs.numChannels = juce::jmax (1, own.numChannels);

    return result;
}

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
