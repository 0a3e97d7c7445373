#pragma once

#include "nodes/algorithm/BypassRamp.h"
#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Runs its children one after the other. When it is bypassed it fades to its input. */
class ChainNode : public SerialNode
{
public:
    ChainNode (DspNetwork&, const juce::ValueTree&);

    void prepare (const PrepareSpecs&) override;
    size_t getNumBytesFor (const PrepareSpecs&) const override;
    void reset() override;
    void process (ProcessData&) override;

private:
    void propertyChanged (const juce::Identifier&, const juce::var&) override;

    BypassRamp bypass;
};

} // namespace scriptnode
