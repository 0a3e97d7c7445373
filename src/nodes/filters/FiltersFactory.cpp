#include "nodes/NodeFactories.h"
#include "nodes/filters/FiltersNodes.h"

namespace scriptnode
{

const NodeFactory& getFiltersFactory()
{
    using namespace filters;

    static const NodeFactory factory ("filters", std::array<NodeFactory::Row, 11> {{
        { "one_pole" },
        { "svf" },
        { "svf_eq" },
        { "biquad" },
        { "ladder" },
        { "ring_mod" },
        { "moog" },
        { "allpass" },
        { "linkwitzriley" },
        { "convolution" },
        { "fir" } }});

    return factory;
}

} // namespace scriptnode
