#include "nodes/NodeFactories.h"
#include "nodes/routing/RoutingNodes.h"

namespace scriptnode
{

const NodeFactory& getRoutingFactory()
{
    using namespace routing;

    static const NodeFactory factory ("routing", std::array<NodeFactory::Row, 5> {{
        { "send", getSend },
        { "receive", getReceive },
        { "ms_encode", getMsEncoder },
        { "ms_decode", getMsDecoder },
        { "matrix", getMatrix } }});

    return factory;
}

} // namespace scriptnode
