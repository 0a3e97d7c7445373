#pragma once

#include "nodes/network/NodeBase.h"

namespace scriptnode
{

/** The help of a kind of node, and the words by which people look for it. Both are empty for an unknown path. */
struct NodeHelp { juce::String words, text; };
const NodeHelp& getNodeHelp (const juce::String& factoryPath);

/** Describes a kind of node, such as "core.gain", with its parameters and properties, as Markdown. Makes one of them beside the graph that the
    given node is in. Empty for an unknown path. */
juce::String describeNode (const NodeBase& neighbour, const juce::String& factoryPath);

} // namespace scriptnode
