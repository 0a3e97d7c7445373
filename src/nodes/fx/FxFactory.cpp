#include "nodes/NodeFactories.h"
#include "nodes/fx/FxNodes.h"

namespace scriptnode
{

const NodeFactory& getFxFactory()
{
    using namespace fx;

    static const NodeFactory factory ("fx", std::to_array<NodeFactory::Row> ({
        { "sampleandhold", getSampleAndHold },
        { "bitcrush", getBitCrush },
        { "haas", getHaas },
        { "phase_delay", getPhaseDelay },
        { "reverb", getReverb } }));

    return factory;
}

} // namespace scriptnode
