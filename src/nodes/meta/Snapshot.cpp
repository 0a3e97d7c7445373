/*
 * Builds the stored form of a network out of nested value trees. The methods of Node that add
 * something change its own tree and return the node, so that calls can be chained, and contains
 * hangs finished nodes into another one. Child lists are created when they are first asked for. No
 * undo manager is passed, so none of these changes can be undone.
 */
#include "nodes/meta/Snapshot.h"
#include "nodes/network/DspHelpers.h"

namespace scriptnode::meta::snapshot
{

juce::ValueTree Connection::createTree (const juce::Identifier& type) const
{
    juce::ValueTree tree (type, { { PropertyIds::NodeId, node }, { PropertyIds::ParameterId, parameter } });

    if (type == PropertyIds::Connection)
    {
        tree.setProperty (PropertyIds::Converter, converter, nullptr);
        tree.setProperty (PropertyIds::OpType, operation, nullptr);
    }

    DspHelpers::storeRangeInValueTree (tree, range);

    // An inverted one runs from its greater end
    if (isInverted)
    {
        // Written after the range, so that the swapped ends are those that stay: -3 to 3 is stored
        // with a MinValue of 3 and a MaxValue of -3.
        tree.setProperty (PropertyIds::MinValue, range.end, nullptr);
        tree.setProperty (PropertyIds::MaxValue, range.start, nullptr);
        tree.setProperty (PropertyIds::Inverted, true, nullptr);
    }

    return tree;
}

//==============================================================================
Node::Node (const juce::String& path, const juce::String& id, int numChannels)
    : tree (PropertyIds::Node, { { PropertyIds::ID, id }, { PropertyIds::FactoryPath, path }, { PropertyIds::NumChannels, numChannels },
                                 { PropertyIds::LockNumChannels, false }, { PropertyIds::NodeColour, 0 }, { PropertyIds::Comment, "" },
                                 { PropertyIds::CommentWidth, 300 }, { PropertyIds::BypassRampTimeMs, 20.0 }, { PropertyIds::Bypassed, false } })
{
    // Creates both lists even if they stay empty, and ahead of those for modulation targets and
    // inner nodes.
    getList (PropertyIds::Parameters);
    getList (PropertyIds::Properties);
}

Node& Node::set (const juce::Identifier& name, const juce::var& value)
{
    tree.setProperty (name, value, nullptr);
    return *this;
}

Node& Node::parameter (const juce::String& id, const ParameterRange& range, double value, const std::vector<Connection>& connections)
{
    auto parameter = ParameterData (id, range, value, {}).createValueTree();

    if (! connections.empty())
    {
        auto list = parameter.getOrCreateChildWithName (PropertyIds::Connections, nullptr);

        for (const auto& connection : connections)
            list.appendChild (connection.createTree (PropertyIds::Connection), nullptr);
    }

    getList (PropertyIds::Parameters).appendChild (parameter, nullptr);
    return *this;
}

Node& Node::isModulated()
{
    auto parameters = getList (PropertyIds::Parameters);
    // Marks whichever parameter was added last, so the call has to follow directly after the one
    // to parameter.
    parameters.getChild (parameters.getNumChildren() - 1).setProperty (PropertyIds::ModulationTarget, true, nullptr);
    return *this;
}

Node& Node::property (const juce::String& id, const juce::var& value)
{
    getList (PropertyIds::Properties).appendChild ({ PropertyIds::Property, { { PropertyIds::ID, id }, { PropertyIds::Value, value }, { PropertyIds::Public, false } } }, nullptr);
    return *this;
}

Node& Node::modulates (const Connection& target)
{
    getList (PropertyIds::ModulationTargets).appendChild (target.createTree (PropertyIds::ModulationTarget), nullptr);
    return *this;
}

Node& Node::contains (const std::vector<Node>& nodes)
{
    // A ValueTree is a handle to shared data, so copying nodes into the vector doesn't copy their
    // content. A tree can have only one parent, so each node belongs in one container.
    for (const auto& node : nodes)
        getList (PropertyIds::Nodes).appendChild (node.tree, nullptr);

    return *this;
}

} // namespace scriptnode::meta::snapshot
