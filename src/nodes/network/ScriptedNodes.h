#pragma once

#include "base/threads/WeakReference.h"
#include "nodes/network/NodeBase.h"

namespace scriptnode
{

/** The nodes that a script has got from its graph: those that it has made, and those that were there before.

    A script that is compiled again finds them, so that they play on, but with the values and connections that they had when it got them
    first. In the end, the graph is as after a new start: nodes that the script doesn't make any more are gone. Once a person has edited the
    graph, all belong to that person. With the tree lock held. */
class ScriptedNodes
{
public:
    /** The next run of the script makes and places them again. Of the root only the connections are set back: its parameters are those of the
        module, which others turn as well. */
    void scriptBegins (const juce::ValueTree& rootNode);

    /** A node that an earlier run has made without an id; null when there is none left. */
    NodeBase::Ptr findUnnamed (const juce::String& factoryPath) const;

    /** A node that the script gets, before it changes anything there. */
    void add (NodeBase&, bool isNew, bool hasId);
    void replace (const NodeBase& oldNode, NodeBase& newNode);
    void wasPlaced (const NodeBase&);

    /** Takes those that aren't placed any more out of their containers, and returns those that aren't made any more. */
    std::vector<NodeBase::Ptr> scriptHasEnded();

    void forget()
    {
        entries.clear();
        rootConnections.clear();
        knowsRoot = false;
    }

private:
    /** A part of a node's tree as it was, with what lies below but for other nodes. */
    struct Part
    {
        explicit Part (const juce::ValueTree&);
        void restore();

        juce::ValueTree tree;
        juce::NamedValueSet properties;
        std::vector<Part> parts;
    };

    struct Entry
    {
        WeakReference<NodeBase> node;
        Part start;
        bool isOwn, hasId;              // made by the script, with an id
        bool isUsed = true, isPlaced = false, wasPlaced = false;
    };

    Entry* find (const NodeBase&);

    std::vector<Entry> entries;
    std::vector<Part> rootConnections;      // as they were before a script made others
    bool knowsRoot = false;
};

} // namespace scriptnode
