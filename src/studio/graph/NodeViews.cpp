#include "studio/graph/NodeViews.h"

#include "nodes/containers/ModulationChainNode.h"
#include "studio/graph/ContainerComponent.h"
#include "studio/graph/DefaultParameterNodeComponent.h"

namespace scriptnode
{

std::unique_ptr<NodeComponent> createNodeComponent (NodeBase& node)
{
    if (auto* container = node.asContainer())
    {
        if (dynamic_cast<ModulationChainNode*> (container) != nullptr)
            return std::make_unique<ModChainNodeComponent> (*container);

        if (dynamic_cast<ParallelNode*> (container) != nullptr)
            return std::make_unique<ParallelNodeComponent> (*container);

        return std::make_unique<SerialNodeComponent> (*container);
    }

    if (auto* wrapper = dynamic_cast<WrapperNode*> (&node))
        return std::make_unique<DefaultParameterNodeComponent> (*wrapper);

    return std::make_unique<NodeComponent> (node);
}

} // namespace scriptnode
