#include "nodes/NodeFactories.h"
#include "nodes/analyse/AnalyseNodes.h"

namespace scriptnode
{

const NodeFactory& getAnalyseFactory()
{
    using namespace analyse;

    static const NodeFactory factory ("analyse", std::array<NodeFactory::Row, 2> {{
        { "fft", getFft },
        { "oscilloscope", getOscilloscope } }});

    return factory;
}

} // namespace scriptnode
