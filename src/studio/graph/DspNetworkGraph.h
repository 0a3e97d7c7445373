#pragma once

#include "studio/graph/NodeDrag.h"

namespace scriptnode
{

/** A signal graph as a person sees it: the view of the root, and in it those of all nodes.

    It watches the graph's tree for all views and tells each what concerns it, later, on the message thread. It lives in a
    ScrollableParent. */
class DspNetworkGraph : public juce::Component,
                        private juce::ValueTree::Listener,
                        private juce::AsyncUpdater
{
public:
    class ScrollableParent;

    explicit DspNetworkGraph (DspNetwork&);
    ~DspNetworkGraph() override;

    DspNetwork& getNetwork() const noexcept                 { return *network; }

    /** Null when the graph has no root. */
    NodeComponent* getRootComponent() const noexcept        { return rootComponent.get(); }

    /** Null for a node that isn't in the graph. */
    NodeComponent* findComponent (const NodeBase&) const;

    NodeDrag& getNodeDrag() noexcept                        { return nodeDrag; }
    const NodeDrag& getNodeDrag() const noexcept            { return nodeDrag; }

    /** Gives all views their places, and itself the size of the root. */
    void layOut();

private:
    struct Change
    {
        bool operator== (const Change&) const = default;

        juce::ValueTree part;
        juce::Identifier property;      // invalid: its children
    };

    void addChange (const juce::ValueTree& part, const juce::Identifier& property);
    void addConnectionsIn (const juce::ValueTree&);
    void deliver (const Change&);
    void handleAsyncUpdate() override;

    // With the tree lock held, on any thread
    void valueTreePropertyChanged (juce::ValueTree& tree, const juce::Identifier& id) override;
    void valueTreeChildAdded (juce::ValueTree& parent, juce::ValueTree& child) override;
    void valueTreeChildRemoved (juce::ValueTree& parent, juce::ValueTree& child, int) override  { valueTreeChildAdded (parent, child); }
    void valueTreeChildOrderChanged (juce::ValueTree& parent, int, int) override                { addChange (parent, {}); }

    const DspNetwork::Ptr network;
    juce::ValueTree watchedTree;
    std::vector<Change> changes;        // with the tree lock held
    std::unique_ptr<NodeComponent> rootComponent;
    NodeDrag nodeDrag { *this };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (DspNetworkGraph)
};

} // namespace scriptnode
