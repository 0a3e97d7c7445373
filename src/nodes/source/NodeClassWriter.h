#pragma once

#include "nodes/containers/NodeContainer.h"

namespace scriptnode
{

/** Writes a container with all that is in it as source text: a class that a later build of the framework offers as one node.

    The text names macros and classes of that build's library of nodes. Hold the graph's tree lock. */
class NodeClassWriter
{
public:
    explicit NodeClassWriter (const NodeContainer&);

    juce::String write() const;

    /** A node with a program is a class by itself. */
    static juce::String writeProgramClass (NodeBase&, int numVoices);

private:
    /** A target of a parameter or a modulation source, which the text holds in a variable. */
    struct Target
    {
        juce::String variable, operation, expression;
        bool isInverted = false;
    };

    void collect (const NodeContainer&, const juce::Array<int>& path);
    juce::String findPath (const NodeBase&) const;
    Target readTarget (const juce::ValueTree& connection, const juce::String& variable) const;
    bool isDrivenTwice (const juce::ValueTree& connection) const;

    juce::String writeIdentity() const;
    juce::String writeParameters() const;
    juce::String writeMacroParameter (const NodeBase&, const NodeParameter&, bool isInner) const;
    juce::String writeModulationSource (NodeBase&) const;

    const NodeContainer& outer;
    std::vector<NodeBase::Ptr> nodes;                                       // each container before its children
    std::vector<std::pair<const NodeBase*, juce::Array<int>>> paths;        // of those that are no containers
};

} // namespace scriptnode
