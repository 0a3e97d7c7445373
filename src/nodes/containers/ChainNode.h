#pragma once

#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Runs its children one after the other. */
class ChainNode : public FadingNode<SerialNode>
{
public:
    ChainNode (DspNetwork&, const juce::ValueTree&);

    size_t getNumBytesFor (const PrepareSpecs&) const override;

private:
    void play (ProcessData& data) override      { processChildren (data); }
    void propertyChanged (const juce::Identifier&, const juce::var&) override;
};

} // namespace scriptnode
