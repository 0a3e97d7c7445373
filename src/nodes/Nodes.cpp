#include "nodes/Nodes.h"
#include "nodes/network/DspNetwork.h"

namespace scriptnode
{

void registerNodes()
{
    ScriptNetwork::setCreator ([] (ProcessorWithScriptingContent& module, const juce::ValueTree& tree, bool isPolyphonic) -> ScriptNetwork::Ptr
    {
        return new DspNetwork (module, tree, isPolyphonic);
    });
}

} // namespace scriptnode
