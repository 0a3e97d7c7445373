#include "nodes/NodeFactories.h"
#include "nodes/stk/StkNodes.h"

namespace scriptnode
{

const NodeFactory& getStkFactory()
{
    using namespace stk;

    static const NodeFactory factory ("stk", std::array<NodeFactory::Row, 8> {{
        { "delay_a" },
        { "delay_l" },
        { "jc_rev" },
        { "prc_rev" },
        { "chorus" },
        { "formswep" },
        { "plucked" },
        { "guitar" } }});

    return factory;
}

} // namespace scriptnode
