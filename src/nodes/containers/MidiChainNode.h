#pragma once

#include "base/events/HeardEvents.h"
#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Cuts each block where its events fall, so that the children hear them between the samples. When it is bypassed they get the block as
    it is, and hear all but new notes: those that began before would hang. */
class MidiChainNode : public SerialNode
{
public:
    using SerialNode::SerialNode;

    void process (ProcessData&) override;
    void skip (const BlockEvents&, double numSamples) override;
    bool goesOnWhileOff() const override    { return true; }

private:
    void hear (OrvaEvent&);

    HeardEvents heard;
};

} // namespace scriptnode
