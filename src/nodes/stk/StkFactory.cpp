#include "nodes/NodeFactories.h"
#include "nodes/stk/StkNodes.h"

namespace scriptnode
{

const NodeFactory& getStkFactory()
{
    using namespace stk;

    static const NodeFactory factory ("stk", std::to_array<NodeFactory::Row> ({
        { "delay_a", getDelayA },
        { "delay_l", getDelayL },
        { "jc_rev", getJCRev },
        { "prc_rev", getPRCRev },
        { "chorus", getChorus },
        { "formswep", getFormSwep },
        { "plucked", getPlucked },
        { "guitar", getGuitar } }));

    return factory;
}

} // namespace scriptnode
