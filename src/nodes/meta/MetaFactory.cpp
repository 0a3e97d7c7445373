/*
 * Lists the compound nodes by name, each with the function that makes its forms, in a table built
 * once at the first call.
 */
#include "nodes/NodeFactories.h"
#include "nodes/meta/MetaNodes.h"

namespace scriptnode
{

const NodeFactory& getMetaFactory()
{
    using namespace meta;

    static const NodeFactory factory ("meta", std::to_array<NodeFactory::Row> ({
        { "width_bandpass", getWidthBandpass },
        { "filter_delay", getFilterDelay },
        { "tremolo", getTremolo },
        { "transient_designer", getTransientDesigner } }));

    return factory;
}

} // namespace scriptnode
