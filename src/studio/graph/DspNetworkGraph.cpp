#include "studio/graph/DspNetworkGraph.h"

#include "nodes/network/DspHelpers.h"
#include "studio/graph/NodeViews.h"

namespace scriptnode
{

DspNetworkGraph::DspNetworkGraph (DspNetwork& n) : network (&n)
{
    NodeBase::Ptr root;

    {
        const TreeReader lock (*network);
        root = network->getRootNode();

        if (root != nullptr)
        {
            watchedTree = root->getValueTree();
            watchedTree.addListener (this);
        }
    }

    if (root == nullptr)
        return;

    rootComponent = createNodeComponent (*root);
    addAndMakeVisible (*rootComponent);
    layOut();
}

DspNetworkGraph::~DspNetworkGraph()
{
    cancelPendingUpdate();

    const TreeReader lock (*network);
    watchedTree.removeListener (this);
}

/** Looks into all containers below the view. */
static NodeComponent* findBelow (NodeComponent& view, const NodeBase& node)
{
    if (&view.getNode() == &node)
        return &view;

    if (auto* container = dynamic_cast<ContainerComponent*> (&view))
        for (const auto& child : container->getNodeViews())
            if (auto* found = findBelow (*child, node))
                return found;

    return nullptr;
}

NodeComponent* DspNetworkGraph::findComponent (const NodeBase& node) const
{
    return rootComponent != nullptr ? findBelow (*rootComponent, node) : nullptr;
}

void DspNetworkGraph::layOut()
{
    if (rootComponent == nullptr)
        return;

    {
        const TreeReader lock (*network);
        rootComponent->setBounds (rootComponent->getNode().getPositionInCanvas ({ 10, 10 }));
    }

    if (auto* container = dynamic_cast<ContainerComponent*> (rootComponent.get()))
        container->layOut();

    setSize (rootComponent->getWidth() + 20, rootComponent->getHeight() + 20);
}

//==============================================================================
void DspNetworkGraph::valueTreePropertyChanged (juce::ValueTree& tree, const juce::Identifier& id)
{
    // Knobs ask for their values themselves.
    if (id != PropertyIds::Value)
        addChange (tree, id);
}

void DspNetworkGraph::valueTreeChildAdded (juce::ValueTree& parent, juce::ValueTree& child)
{
    addChange (parent, {});
    addConnectionsIn (child);
}

/** A macro parameter or a node takes along what drives knobs elsewhere. */
void DspNetworkGraph::addConnectionsIn (const juce::ValueTree& tree)
{
    if (DspHelpers::isConnection (tree))
        return addChange (tree, {});

    for (const auto& child : tree)
        addConnectionsIn (child);
}

void DspNetworkGraph::addChange (const juce::ValueTree& part, const juce::Identifier& property)
{
    const Change change { part, property };

    if (changes.empty() || ! (changes.back() == change))
        changes.push_back (change);

    triggerAsyncUpdate();
}

void DspNetworkGraph::handleAsyncUpdate()
{
    std::vector<Change> newChanges;

    {
        const TreeReader lock (*network);
        newChanges.swap (changes);
    }

    for (const auto& change : newChanges)
        deliver (change);

    layOut();
}

void DspNetworkGraph::deliver (const Change& change)
{
    NodeBase::Ptr owner, target;

    {
        const TreeReader lock (*network);
        const auto& part = change.part;

        if (DspHelpers::isConnection (part))
            target = network->getNodeWithId (part[PropertyIds::NodeId].toString());

        owner = network->getNodeWithId (DspHelpers::findNodeTree (part)[PropertyIds::ID].toString());
    }

    for (const auto& node : { owner, target })
        if (auto* view = node != nullptr ? findComponent (*node) : nullptr)
            view->treeChanged (change.part, change.property);
}

} // namespace scriptnode
