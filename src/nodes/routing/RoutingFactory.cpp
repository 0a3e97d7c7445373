#include "nodes/NodeFactories.h"
#include "nodes/routing/RoutingNodes.h"

namespace scriptnode
{

const NodeFactory& getRoutingFactory()
{
    using namespace routing;

    static const NodeFactory factory ("routing", std::array<NodeFactory::Row, 5> {{
        { "send" },
        { "receive" },
        { "ms_encode" },
        { "ms_decode" },
        { "matrix" } }});

    return factory;
}

} // namespace scriptnode
