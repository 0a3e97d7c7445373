#pragma once

#include "nodes/network/NodeBase.h"

namespace scriptnode
{

/** The nodes that a script has made, and whether it has put them into a container.

    A script that is compiled again finds them, so that they play on. In the end, the graph is as after a new start: those that the script
    doesn't make any more are gone. Once a person has edited the graph, all belong to that person. With the tree lock held. */
class ScriptedNodes
{
public:
    /** The next run of the script makes and places them again. */
    void scriptBegins();

    /** What an earlier run has made without an id; null when there is none left. */
    NodeBase::Ptr findUnnamed (const juce::String& factoryPath) const;

    /** A node that the script gets: a new one, or one that it may have made before. */
    void add (NodeBase&, bool isNew, bool hasId);
    void replace (const NodeBase& oldNode, NodeBase& newNode);
    void wasPlaced (const NodeBase&);

    /** Takes those that aren't placed any more out of their containers, and returns those that aren't made any more. */
    std::vector<NodeBase::Ptr> scriptHasEnded();

    void forget()       { entries.clear(); }

private:
    struct Entry
    {
        juce::WeakReference<NodeBase> node;
        bool hasId, isMade = true, isPlaced = false, wasPlaced = false;
    };

    Entry* find (const NodeBase&);

    std::vector<Entry> entries;
};

} // namespace scriptnode
