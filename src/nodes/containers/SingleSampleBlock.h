#pragma once

#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Runs its children for one sample after the other, so that they can feed back to each other. When it is bypassed they get whole
    blocks. */
class SingleSampleBlockX : public ConvertingNode
{
public:
    using ConvertingNode::ConvertingNode;

    int getChildBlockSize (const PrepareSpecs&) const override          { return 1; }

private:
    void processConverted (ProcessData&) override;
};

/** The same with a fixed number of channels. Those that a block has more pass unchanged, and those that it lacks are silent. */
template <int N>
class SingleSampleBlock : public SingleSampleBlockX
{
public:
    using SingleSampleBlockX::SingleSampleBlockX;

    Playing arrange (const PrepareSpecs&) const override;
    void processSingle (float* frame, int numChannels) override;

private:
    void processConverted (ProcessData&) override;
};

} // namespace scriptnode
