#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/HardcodedNode.h"
#include "nodes/network/NodeBase.h"

namespace scriptnode
{

NodeProperty::NodeProperty (const juce::Identifier& propertyId, const juce::var& initial, bool shouldBePublic)
    : id (propertyId), defaultValue (initial), isPublic (shouldBePublic)
{
}

NodeProperty::~NodeProperty()
{
    if (tree.isValid())
        node->removeProperty (*this);
}

void NodeProperty::initialise (NodeBase* nodeToUse, OrvaDspBase* owner)
{
    node = nodeToUse != nullptr ? nodeToUse : node;
    algorithm = owner != nullptr ? owner : algorithm;

    if (node == nullptr)
        return;

    auto name = id.toString();

    if (const auto* outer = node->getAsHardcodedNode())
    {
        const auto prefix = outer->getNodeId (algorithm);

        if (prefix.isEmpty())
            return;

        name = prefix + "." + name;
    }

    auto data = node->getValueTree();
    auto properties = data.getOrCreateChildWithName (PropertyIds::Properties, nullptr);
    const auto isFirst = ! tree.isValid();
    tree = properties.getChildWithProperty (PropertyIds::ID, name);

    if (! tree.isValid())
    {
        tree = { PropertyIds::Property, { { PropertyIds::ID, name }, { PropertyIds::Value, defaultValue }, { PropertyIds::Public, isPublic } } };
        properties.appendChild (tree, nullptr);
    }

    if (isFirst)
        node->addProperty (*this);

    valueChanged (tree[PropertyIds::Value]);
}

void NodeProperty::store (const juce::var& newValue)
{
    if (tree.isValid())
        tree.setProperty (PropertyIds::Value, newValue, nullptr);
    else
        valueChanged (newValue);
}

} // namespace scriptnode
