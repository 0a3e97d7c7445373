#include "nodes/NodeFactories.h"
#include "nodes/routing/RoutingNodes.h"

namespace scriptnode
{

const NodeFactory& getRoutingFactory()
{
    using namespace routing;

    static const NodeFactory factory ("routing", std::to_array<NodeFactory::Row> ({
        { "send", getSend },
        { "receive", getReceive },
        { "ms_encode", getMsEncoder },
        { "ms_decode", getMsDecoder },
        { "matrix", getMatrix } }));

    return factory;
}

} // namespace scriptnode
