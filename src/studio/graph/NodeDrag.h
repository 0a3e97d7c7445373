#pragma once

#include "studio/graph/ContainerComponent.h"

namespace scriptnode
{

/** A node on its way to another place. Its view floats over the graph, and a grey one holds its old place. */
class NodeDrag
{
public:
    explicit NodeDrag (DspNetworkGraph& g) : graph (g) {}

    /** False when the node isn't in a container. */
    bool start (NodeComponent&, const juce::MouseEvent&);
    void continueDrag (const juce::MouseEvent&);

    /** Moves or copies the node to where a container has marked a place. */
    void drop();

    bool isCopying (const NodeComponent& view) const noexcept   { return dragged.get() == &view && copies; }

private:
    ContainerComponent* findContainerAt (juce::Point<int> positionInGraph) const;
    void changeGraph (ContainerComponent& target, int index) const;

    DspNetworkGraph& graph;
    std::unique_ptr<NodeComponent> dragged;
    juce::Component::SafePointer<ContainerComponent> source, hovered;
    juce::ComponentDragger dragger;
    bool copies = false;
};

} // namespace scriptnode
