#pragma once

#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Runs its children for one sample after the other, as blocks of that length, so that they can feed back to each other. When it is bypassed they get whole
    blocks. */
class SingleSampleBlockX : public ConvertingNode
{
public:
    using ConvertingNode::ConvertingNode;

    int getChildBlockSize (const PrepareSpecs&) const override          { return 1; }

protected:
    /** Channels that the block lacks are silent, and those that the frames lack pass. */
    void processFrames (ProcessData&, int numInFrame);

private:
    void processConverted (ProcessData& data) override                  { processFrames (data, data.numChannels); }
};

/** The same with a fixed number of channels. */
template <int N>
class SingleSampleBlock : public SingleSampleBlockX
{
public:
    using SingleSampleBlockX::SingleSampleBlockX;

    Playing arrange (const PrepareSpecs&) const override;

private:
    void processConverted (ProcessData& data) override                  { processFrames (data, N); }
};

} // namespace scriptnode
