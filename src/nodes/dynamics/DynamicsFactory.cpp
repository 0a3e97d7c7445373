#include "nodes/NodeFactories.h"
#include "nodes/dynamics/DynamicsNodes.h"

namespace scriptnode
{

const NodeFactory& getDynamicsFactory()
{
    using namespace dynamics;

    static const NodeFactory factory ("dynamics", std::to_array<NodeFactory::Row> ({
        { "gate", getGate },
        { "comp", getCompressor },
        { "limiter", getLimiter },
        { "envelope_follower", getEnvelopeFollower } }));

    return factory;
}

} // namespace scriptnode
