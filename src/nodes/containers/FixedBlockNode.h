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

    int getChildBlockSize (const PrepareSpecs&) const override          { return N; }

private:
    void processConverted (ProcessData&) override;
};

} // namespace scriptnode
