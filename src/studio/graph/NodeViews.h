#pragma once

#include "base/notices/PooledUIUpdater.h"
#include "nodes/algorithm/WrapperNode.h"
#include "studio/graph/NodeComponent.h"

namespace scriptnode
{

/** The view for that kind of node. */
std::unique_ptr<NodeComponent> createNodeComponent (NodeBase&);

/** The display of the node's algorithm under the title; null for most. It must go before the node. */
std::unique_ptr<juce::Component> createNodeDisplay (WrapperNode&);

} // namespace scriptnode
