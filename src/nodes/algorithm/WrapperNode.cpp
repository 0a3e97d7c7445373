#include "nodes/algorithm/WrapperNode.h"
#include "nodes/network/DspNetwork.h"

namespace scriptnode
{

WrapperNode::WrapperNode (DspNetwork& network, const juce::ValueTree& data, BypassTime time)
    : ModulationSourceNode (network, data), bypassTime (time)
{
}

void WrapperNode::connectAlgorithm()
{
    auto data = getValueTree();
    getAlgorithm().initialise (*this);

    if (! data.hasProperty (PropertyIds::BypassRampTimeMs))
        data.setProperty (PropertyIds::BypassRampTimeMs, 20.0, nullptr);

    ParameterList list;
    getAlgorithm().createParameters (list);
    auto parameters = data.getOrCreateChildWithName (PropertyIds::Parameters, getUndoManager());

    for (auto& description : list)
    {
        auto tree = parameters.getChildWithProperty (PropertyIds::ID, description.id);

        if (! tree.isValid())
        {
            tree = description.createValueTree();
            parameters.appendChild (tree, getUndoManager());
        }

        addParameter (new NodeParameter (*this, tree, std::move (description.callback), description.valueNames));
    }

    for (const auto& id : { PropertyIds::Bypassed, PropertyIds::BypassRampTimeMs })
        WrapperNode::propertyChanged (id, data[id]);
}

void WrapperNode::propertyChanged (const juce::Identifier& id, const juce::var& value)
{
    if (id == PropertyIds::Bypassed)
        bypass.setBypassed (value);
    else if (id == PropertyIds::BypassRampTimeMs && bypassTime == BypassTime::FromProperty)
        bypass.setRampTime (value);

    ModulationSourceNode::propertyChanged (id, value);
}

void WrapperNode::finishNetworkCreation()
{
    if (getAlgorithm().needsReinitialisation())
        getAlgorithm().initialise (*this);
}

} // namespace scriptnode
