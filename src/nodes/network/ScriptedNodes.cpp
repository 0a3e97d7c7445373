#include "nodes/network/ScriptedNodes.h"

namespace scriptnode
{

ScriptedNodes::Entry* ScriptedNodes::find (const NodeBase& node)
{
    const auto found = std::find_if (entries.begin(), entries.end(), [&] (auto& entry) { return entry.node == &node; });
    return found != entries.end() ? &*found : nullptr;
}

void ScriptedNodes::scriptBegins()
{
    for (auto& entry : entries)
    {
        entry.wasPlaced = entry.wasPlaced || entry.isPlaced;        // by the last run that has come to its end
        entry.isMade = entry.isPlaced = false;
    }
}

NodeBase::Ptr ScriptedNodes::findUnnamed (const juce::String& factoryPath) const
{
    for (const auto& entry : entries)
        if (! entry.hasId && ! entry.isMade && entry.node != nullptr && entry.node->getNetwork() != nullptr
             && entry.node->getValueTree()[PropertyIds::FactoryPath].toString() == factoryPath)
            return entry.node.get();

    return nullptr;
}

void ScriptedNodes::add (NodeBase& node, bool isNew, bool hasId)
{
    if (auto* entry = find (node))
        entry->isMade = true;
    else if (isNew)
        entries.push_back ({ .node = &node, .hasId = hasId });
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

        if (! entry.isMade)
            unused.emplace_back (entry.node.get());

        if (! entry.isMade || (entry.wasPlaced && ! entry.isPlaced))
            entry.node->moveTo ({}, 0);

        entry.wasPlaced = false;
    }

    std::erase_if (entries, [] (auto& entry) { return ! entry.isMade || entry.node == nullptr; });
    return unused;
}

} // namespace scriptnode
