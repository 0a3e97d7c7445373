#include "nodes/NodeFactories.h"
#include "nodes/fx/FxNodes.h"

namespace scriptnode
{

const NodeFactory& getFxFactory()
{
    using namespace fx;

    static const NodeFactory factory ("fx", std::array<NodeFactory::Row, 5> {{
        { "sampleandhold" },
        { "bitcrush" },
        { "haas" },
        { "phase_delay" },
        { "reverb" } }});

    return factory;
}

} // namespace scriptnode
