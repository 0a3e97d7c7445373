#include "nodes/containers/ChainNode.h"

namespace scriptnode
{

ChainNode::ChainNode (DspNetwork& network, const juce::ValueTree& tree) : FadingNode (network, tree)
{
    if (! tree.hasProperty (PropertyIds::BypassRampTimeMs))
        juce::ValueTree (tree).setProperty (PropertyIds::BypassRampTimeMs, 20.0, nullptr);

    bypass.setRampTime (tree[PropertyIds::BypassRampTimeMs]);
}

void ChainNode::propertyChanged (const juce::Identifier& id, const juce::var& value)
{
    FadingNode::propertyChanged (id, value);

    if (id == PropertyIds::BypassRampTimeMs)
        bypass.setRampTime (value);
}

size_t ChainNode::getNumBytesFor (const PrepareSpecs& specs) const
{
    return NodeBase::getNumBytesFor (specs) + sizeof (float) * static_cast<size_t> (specs.blockSize);
}

} // namespace scriptnode
