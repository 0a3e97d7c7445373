#pragma once

#include "nodes/containers/NodeContainer.h"

namespace scriptnode
{

/** A container whose children process one signal, one after the other. */
class SerialNode : public NodeContainer
{
public:
    using NodeContainer::NodeContainer;

    void prepare (const PrepareSpecs&) override                         {}
    void reset() override                                               { resetChildren(); }
    void process (ProcessData& data) override                           { processChildren (data); }
    void processSingle (float* frame, int numChannels) override         { processChildrenSingle (frame, numChannels); }
    void handleOrvaEvent (OrvaEvent& event) override                    { sendEventToChildren (event); }

    /** The children below each other. */
    juce::Rectangle<int> getPositionInCanvas (juce::Point<int> topLeft) const override;
};

/** A container whose children don't hear each other. */
class ParallelNode : public NodeContainer
{
public:
    using NodeContainer::NodeContainer;

    void reset() override                                               { resetChildren(); }
    void handleOrvaEvent (OrvaEvent& event) override                    { sendEventToChildren (event); }

    /** The children side by side. */
    juce::Rectangle<int> getPositionInCanvas (juce::Point<int> topLeft) const override;
};

} // namespace scriptnode
