#pragma once

#include "nodes/NodeNames.h"

namespace scriptnode
{

/** A node that can give back the network that it was made from. */
class RestorableNode
{
public:
    virtual ~RestorableNode() = default;
    virtual juce::String getSnippetText() const = 0;
};

/** A network that is fixed in code: one node for the graph, several algorithms inside. */
class HardcodedNode : public RestorableNode
{
public:
    void registerNode (OrvaDspBase& inner, const juce::String& id)    { nodes.push_back ({ &inner, id }); }

    OrvaDspBase* findNode (const juce::String& id) const
    {
        const auto found = std::find_if (nodes.begin(), nodes.end(), [&id] (const auto& node) { return node.id == id; });
        return found != nodes.end() ? found->algorithm : nullptr;
    }

    /** Empty for an algorithm that isn't registered yet. */
    juce::String getNodeId (const OrvaDspBase* inner) const
    {
        const auto found = std::find_if (nodes.begin(), nodes.end(), [inner] (const auto& node) { return node.algorithm == inner; });
        return found != nodes.end() ? found->id : juce::String();
    }

private:
    struct InnerNode
    {
        OrvaDspBase* algorithm;
        juce::String id;
    };

    std::vector<InnerNode> nodes;
};

} // namespace scriptnode
