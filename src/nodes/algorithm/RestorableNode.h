#pragma once

#include "nodes/NodeNames.h"

namespace scriptnode
{

/** A node that can give back the network that it was made from. */
class RestorableNode
{
public:
    virtual ~RestorableNode() = default;

    /** A "Node" tree with nodes inside, as `compressValueTree` writes it. */
    virtual juce::String getSnippetText() const = 0;
};

} // namespace scriptnode
