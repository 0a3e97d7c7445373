#include "nodes/network/NodeIds.h"

namespace scriptnode
{

NodeBase::Ptr NodeIds::find (const juce::String& id) const
{
    const ScopedShortLock sl (lock);
    const auto found = nodes.find (id);
    return found != nodes.end() ? found->second : nullptr;
}

void NodeIds::add (const juce::String& id, NodeBase& node)
{
    // The entry is made and deleted outside the lock.
    decltype (nodes) maker;
    maker.emplace (id, &node);
    auto entry = maker.extract (maker.begin());

    const ScopedShortLock sl (lock);
    nodes.insert (std::move (entry));
}

void NodeIds::remove (const juce::String& id, const NodeBase& node)
{
    decltype (nodes)::node_type entry;
    const ScopedShortLock sl (lock);

    if (const auto found = nodes.find (id); found != nodes.end() && found->second == &node)
        entry = nodes.extract (found);
}

} // namespace scriptnode
