#pragma once

#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Gives each child the same input and adds what they make of it. */
class SplitNode : public ParallelNode
{
public:
    using ParallelNode::ParallelNode;

    void prepare (const PrepareSpecs&) override;
    size_t getNumBytesFor (const PrepareSpecs&) const override;
    void process (ProcessData&) override;
    void processSingle (float* frame, int numChannels) override;

private:
    bool hasBypassFades() const override                                { return false; }

    juce::AudioBuffer<float> input, copy;
};

} // namespace scriptnode
