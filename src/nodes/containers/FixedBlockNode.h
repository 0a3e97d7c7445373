#pragma once

#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Cuts each block into pieces of at most N samples. When it is bypassed its children get the block as it is. */
template <int N>
class FixedBlockNode : public ConvertingNode
{
public:
    using ConvertingNode::ConvertingNode;

    PrepareSpecs getChildSpecs (PrepareSpecs specs) const override
    {
        specs.blockSize = N;
        specs.isInFrames = false;
        return specs;
    }

private:
    void processConverted (ProcessData&) override;
};

} // namespace scriptnode
