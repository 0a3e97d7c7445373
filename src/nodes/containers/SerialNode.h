#pragma once

#include "nodes/algorithm/BypassRamp.h"
#include "nodes/containers/NodeContainer.h"
#include "nodes/containers/SoundJoint.h"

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
    void handleOrvaEvent (OrvaEvent& event) override                    { sendEventToChildren (event); }

    int getLatency() const override
    {
        return std::accumulate (playing.children.begin(), playing.children.end(), 0, [] (int sum, auto& child) { return sum + child.node->getLatency(); });
    }

    /** The children below each other. */
    juce::Rectangle<int> getPositionInCanvas (juce::Point<int> topLeft) const override;
};

/** Base of containers that cut blocks for their children, or give them another rate. The children are prepared anew when it is switched, which isn't heard as a
    click. */
class ConvertingNode : public SerialNode
{
public:
    using SerialNode::SerialNode;

    void prepare (const PrepareSpecs& specs) override
    {
        changesBlocks = getChildSpecs (specs) != specs;

        if (changesBlocks)
            joint.prepare (specs, getLink().isPolyphonic);
    }

    size_t getNumBytesFor (const PrepareSpecs& specs) const override
    {
        return NodeBase::getNumBytesFor (specs) + SoundJoint::getNumBytesFor (specs, getLink().isPolyphonic);
    }

    void reset() override
    {
        joint.reset();
        forgetOwnInput();
        resetChildren();
    }

    void forgetInput() override
    {
        forgetOwnInput();
        SerialNode::forgetInput();
    }

    void process (ProcessData& data) final
    {
        if (! changesBlocks)
            return processChildren (data);

        joint.process (data, playing.numBreaks, [this] (ProcessData& block)
        {
            if (playing.isConverting)
                return processConverted (block);

            forgetOwnInput();
            processChildren (block);
        });
    }

private:
    virtual void processConverted (ProcessData&) = 0;

    /** What the container itself remembers, for the present voice or all. */
    virtual void forgetOwnInput() {}

    SoundJoint joint;
    bool changesBlocks = true;          // false inside a container that gives it such blocks already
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

/** Base of containers that leave their children out while they are bypassed, and fade to their input. */
template <typename Base>
class FadingNode : public Base
{
public:
    FadingNode (DspNetwork& network, const juce::ValueTree& tree) : Base (network, tree)    { bypass.setBypassed (this->isBypassed()); }

    void prepare (const PrepareSpecs& specs) override                   { bypass.prepare (specs); }

    void reset() override
    {
        bypass.reset();
        this->resetChildren();
    }

    void process (ProcessData& data) final
    {
        if (! bypass.process (data, [this] (ProcessData& block) { play (block); }, [this] { this->forgetInput(); bypass.wait (this->getLatency()); }))
            this->skip (data.events, data.size);
    }

    bool leavesOut (const NodeBase&) const override                     { return this->isBypassed(); }

protected:
    void propertyChanged (const juce::Identifier& id, const juce::var& value) override
    {
        Base::propertyChanged (id, value);

        if (id == PropertyIds::Bypassed)
            bypass.setBypassed (value);
    }

    BypassRamp bypass;

private:
    virtual void play (ProcessData&) = 0;
};

} // namespace scriptnode
