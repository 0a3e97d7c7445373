#include "nodes/NodeFactories.h"
#include "nodes/analyse/AnalyseNodes.h"

namespace scriptnode
{

const NodeFactory& getAnalyseFactory()
{
    using namespace analyse;

    static const NodeFactory factory ("analyse", std::to_array<NodeFactory::Row> ({
        { "fft", getFft },
        { "oscilloscope", getOscilloscope } }));

    return factory;
}

} // namespace scriptnode
