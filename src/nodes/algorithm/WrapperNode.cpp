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

    updateParameters();

    for (const auto& id : { PropertyIds::Bypassed, PropertyIds::BypassRampTimeMs })
        WrapperNode::propertyChanged (id, data[id]);
}

/** No undo step of its own: what has changed the algorithm can be undone, and then the parameters follow again. */
void WrapperNode::updateParameters()
{
    ParameterList list;
    createParameters (list);

    auto trees = juce::ValueTree (getValueTree()).getOrCreateChildWithName (PropertyIds::Parameters, nullptr);
    const auto hasId = [] (const juce::String& id) { return [id] (const juce::ValueTree& tree) { return tree[PropertyIds::ID].toString() == id; }; };

    for (const auto& parameter : std::vector (getParameters()))
    {
        if (std::any_of (list.begin(), list.end(), [&] (auto& description) { return description.id == parameter->getParameterId(); }))
            continue;

        removeParameter (*parameter);
        removedParameters.push_back (parameter->getValueTree());
        trees.removeChild (parameter->getValueTree(), nullptr);
    }

    for (auto& description : list)
    {
        if (getParameter (description.id) != nullptr)
            continue;

        auto tree = trees.getChildWithProperty (PropertyIds::ID, description.id);

        if (! tree.isValid())
        {
            const auto removed = std::find_if (removedParameters.begin(), removedParameters.end(), hasId (description.id));
            tree = removed != removedParameters.end() ? *removed : description.createValueTree();
            std::erase (removedParameters, tree);
            trees.appendChild (tree, nullptr);
        }

        addParameter (new NodeParameter (*this, tree, std::move (description.callback), description.valueNames));
    }
}

void WrapperNode::propertyChanged (const juce::Identifier& id, const juce::var& value)
{
    if (id == PropertyIds::Bypassed)
        bypass.setBypassed (value);
    else if (id == PropertyIds::BypassRampTimeMs && bypassTime == BypassTime::FromProperty)
        bypass.setRampTime (value);

    ModulationSourceNode::propertyChanged (id, value);
}

void WrapperNode::findOtherNodes()
{
    if (getAlgorithm().needsReinitialisation())
        getAlgorithm().initialise (*this);
}

} // namespace scriptnode
