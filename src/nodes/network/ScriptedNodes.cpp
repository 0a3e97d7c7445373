/*
 * Lets a script run again over the graph that it made, by keeping snapshots of value trees and
 * marks for each node. scriptBegins() sets the root's connections back and clears the marks.
 * During the run add() sets a known node back at its first use, and wasPlaced() marks it.
 * scriptHasEnded() then sweeps by these marks, so the calls must come in this order.
 */
#include "nodes/network/ScriptedNodes.h"

namespace scriptnode
{

ScriptedNodes::Part::Part (const juce::ValueTree& t) : tree (t)
{
    for (int i = 0; i < tree.getNumProperties(); ++i)
        properties.set (tree.getPropertyName (i), tree[tree.getPropertyName (i)]);

    // Without Nodes, setting back a container leaves the nodes inside it alone; restore() skips
    // them for the same reason.
    for (const auto& child : tree)
        if (! child.hasType (PropertyIds::Nodes))
            parts.emplace_back (child);
}

void ScriptedNodes::Part::restore()
{
    // Backwards, as each removal moves the later indices down.
    for (int i = tree.getNumProperties(); --i >= 0;)
        if (const auto id = tree.getPropertyName (i); ! properties.contains (id))
            tree.removeProperty (id, nullptr);

    for (const auto& [id, value] : properties)
        tree.setProperty (id, value, nullptr);

    for (int i = tree.getNumChildren(); --i >= 0;)
        if (const auto child = tree.getChild (i); ! child.hasType (PropertyIds::Nodes) && std::none_of (parts.begin(), parts.end(), [&] (auto& part) { return part.tree == child; }))
            tree.removeChild (i, nullptr);

    for (auto& part : parts)
    {
        // The snapshot holds the same tree object, not a copy, so a removed child comes back as
        // itself, behind its siblings.
        if (part.tree.getParent() != tree)
            tree.appendChild (part.tree, nullptr);

        part.restore();
    }
}

//==============================================================================
ScriptedNodes::Entry* ScriptedNodes::find (const NodeBase& node)
{
    const auto found = std::find_if (entries.begin(), entries.end(), [&] (auto& entry) { return entry.node == &node; });
    return found != entries.end() ? &*found : nullptr;
}

void ScriptedNodes::scriptBegins (const juce::ValueTree& rootNode)
{
    const auto isFirst = ! std::exchange (knowsRoot, true);

    for (auto parameter : rootNode.getChildWithName (PropertyIds::Parameters))
    {
        auto connections = parameter.getOrCreateChildWithName (PropertyIds::Connections, nullptr);
        const auto before = std::find_if (rootConnections.begin(), rootConnections.end(), [&] (auto& part) { return part.tree == connections; });

        // The first run keeps what it finds. Later, connections without a snapshot belong to a
        // parameter that came since, and start empty.
        if (isFirst)
            rootConnections.emplace_back (connections);
        else if (before != rootConnections.end())
            before->restore();
        else
            connections.removeAllChildren (nullptr);
    }

    for (auto& entry : entries)
    {
        // The "or" matters when a run breaks off: placed in run 1, but not in run 2 that stops
        // early, a node still counts as placed for run 3.
        entry.wasPlaced = entry.wasPlaced || entry.isPlaced;        // by the last run that has come to its end
        entry.isUsed = entry.isPlaced = false;
    }
}

NodeBase::Ptr ScriptedNodes::findUnnamed (const juce::String& factoryPath) const
{
    // Skipping the used ones gives two unnamed nodes of one path in the order in which they were
    // made, if add() follows each call.
    for (const auto& entry : entries)
        if (entry.isOwn && ! entry.hasId && ! entry.isUsed && entry.node != nullptr && entry.node->getNetwork() != nullptr
             && entry.node->getValueTree()[PropertyIds::FactoryPath].toString() == factoryPath)
            return entry.node.get();

    return nullptr;
}

void ScriptedNodes::add (NodeBase& node, bool isNew, bool hasId)
{
    auto* entry = find (node);

    // The exchange marks a known node as used whichever branch follows. Only the first call in a
    // run sets it back, so that later ones keep what the script has changed.
    if (entry == nullptr)
        entries.push_back ({ .node = &node, .start = Part (node.getValueTree()), .isOwn = isNew, .hasId = hasId });
    else if (const auto isFirst = ! std::exchange (entry->isUsed, true); entry->start.tree != node.getValueTree())
        entry->start = Part (node.getValueTree());      // it has replaced another one
    else if (isFirst)
        entry->start.restore();
}

void ScriptedNodes::replace (const NodeBase& oldNode, NodeBase& newNode)
{
    if (auto* entry = find (oldNode))
        entry->node = &newNode;
}

void ScriptedNodes::wasPlaced (const NodeBase& node)
{
    if (auto* entry = find (node))
        entry->isPlaced = true;
}

std::vector<NodeBase::Ptr> ScriptedNodes::scriptHasEnded()
{
    std::vector<NodeBase::Ptr> unused;

    for (auto& entry : entries)
    {
        if (entry.node == nullptr || entry.node->getNetwork() == nullptr)
            continue;

        if (! entry.isUsed && ! entry.isOwn)
            entry.start.restore();
        else if (! entry.isUsed)
            unused.emplace_back (entry.node.get());

        // A node that neither run has placed stays where it is.
        if (entry.isOwn && (! entry.isUsed || (entry.wasPlaced && ! entry.isPlaced)))
            entry.node->moveTo ({}, 0);

        entry.wasPlaced = false;
    }

    std::erase_if (entries, [] (auto& entry) { return ! entry.isUsed || entry.node == nullptr; });
    knowsRoot = true;       // the script itself has made the graph, without connections
    return unused;
}

} // namespace scriptnode
