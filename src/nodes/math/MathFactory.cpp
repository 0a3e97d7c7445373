#include "nodes/NodeFactories.h"
#include "nodes/math/MathNodes.h"

namespace scriptnode
{

const NodeFactory& getMathFactory()
{
    using namespace math;

    static const NodeFactory factory ("math", std::array<NodeFactory::Row, 14> {{
        { "abs" },
        { "add" },
        { "clear" },
        { "clip" },
        { "div" },
        { "mul" },
        { "pi" },
        { "pow" },
        { "sig2mod" },
        { "sin" },
        { "sqrt" },
        { "square" },
        { "sub" },
        { "tanh" } }});

    return factory;
}

} // namespace scriptnode
