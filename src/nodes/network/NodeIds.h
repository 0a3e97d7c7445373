#pragma once

#include <set>
#include <unordered_map>
#include "base/variables/ShortLock.h"
#include "nodes/network/NodeBase.h"

namespace scriptnode
{

/** Finds the nodes of a graph by their ids, which are compared exactly. Any thread may look one up; changes need the tree lock. */
class NodeIds
{
public:
    explicit NodeIds (size_t maxNodes)                          { nodes.reserve (maxNodes); }

    NodeBase::Ptr find (const juce::String& id) const;

    void add (const juce::String& id, NodeBase&);
    void remove (const juce::String& id, const NodeBase&);

private:
    mutable ShortLock lock;
    std::unordered_map<juce::String, NodeBase*> nodes;          // never grows beyond what was reserved
};

/** The id itself unless it is taken; else the next one with a free number at its end. */
template <typename IsTaken>
juce::String findFreeId (const juce::String& id, const IsTaken& isTaken)
{
    if (! isTaken (id))
        return id;

    const auto number = id.getLastCharacters (9).getTrailingIntValue();     // more digits are no int
    const auto name = number == 0 ? id : id.upToLastOccurrenceOf (juce::String (number), false, false);

    for (auto next = static_cast<juce::int64> (number) + 1;; ++next)
        if (const auto candidate = name + juce::String (next); ! isTaken (candidate))
            return candidate;
}

} // namespace scriptnode
