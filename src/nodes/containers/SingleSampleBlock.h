#pragma once

#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Runs its children for one sample after the other, as blocks of that length, so that they can feed back to each other. When it is
    bypassed they get whole blocks.

    They get N channels: those that the block lacks are silent, and those that it has more pass. With N = 0 they get all that there are. */
template <int N>
class SingleSampleBlock : public ConvertingNode
{
public:
    using ConvertingNode::ConvertingNode;

    PrepareSpecs getChildSpecs (PrepareSpecs specs) const override
    {
        specs.numChannels = N > 0 ? N : specs.numChannels;
        specs.blockSize = 1;
        specs.isInFrames = true;
        return specs;
    }

private:
    void processConverted (ProcessData&) override;
};

} // namespace scriptnode
