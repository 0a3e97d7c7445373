#include "nodes/NodeFactories.h"
#include "nodes/dynamics/DynamicsNodes.h"

namespace scriptnode
{

const NodeFactory& getDynamicsFactory()
{
    using namespace dynamics;

    static const NodeFactory factory ("dynamics", std::array<NodeFactory::Row, 4> {{
        { "gate" },
        { "comp" },
        { "limiter" },
        { "envelope_follower" } }});

    return factory;
}

} // namespace scriptnode
