#pragma once

#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Gives each child channels of its own, as many as the child's "NumChannels" says.

    When a child is added, or a number changes, those without "LockNumChannels" share what there is. */
class MultiChannelNode : public ParallelNode
{
public:
    using ParallelNode::ParallelNode;

    Playing arrange (const PrepareSpecs&) const override;

    void prepare (const PrepareSpecs&) override {}
    void process (ProcessData&) override;
    void handleOrvaEvent (OrvaEvent&) override;

private:
    void onChannelCountChange (NodeBase* cause) override;
};

} // namespace scriptnode
