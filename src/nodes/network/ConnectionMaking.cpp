#include "nodes/containers/NodeContainer.h"
#include "nodes/network/DspNetwork.h"
#include "nodes/network/MacroParameter.h"
#include "nodes/network/ModulationSourceNode.h"

namespace scriptnode
{

/** A modulation source that the description names; null when it names a macro parameter. */
static ModulationSourceNode* findModulationSource (const DspNetwork& network, const juce::var& description)
{
    const auto id = description.isString() ? description.toString() : DspHelpers::getSourceNodeId (description);

    if (! description.isString() && ! static_cast<bool> (description[PropertyIds::ModulationTarget]))
        return nullptr;

    const auto node = network.getNodeWithId (id);
    auto* source = node != nullptr ? node->asModulationSource() : nullptr;

    // Texts come from scripts, which may connect a node before it is put into the graph.
    return source != nullptr && (description.isString() || network.isInGraph (*source)) ? source : nullptr;
}

static MacroParameter* findMacroParameter (const DspNetwork& network, const juce::var& description)
{
    const auto parameter = network.findParameter (DspHelpers::getSourceNodeId (description), DspHelpers::getSourceParameterId (description));
    return parameter != nullptr ? parameter->asMacro() : nullptr;
}

static juce::ValueTree createConnectionTree (const juce::Identifier& type, const juce::String& nodeId, const juce::String& parameterId)
{
    const auto isMacro = type == PropertyIds::Connection;
    juce::ValueTree tree (type, { { PropertyIds::NodeId, nodeId }, { PropertyIds::ParameterId, parameterId } });

    if (isMacro)
        tree.setProperty (PropertyIds::Converter, "Identity", nullptr);

    tree.setProperty (PropertyIds::OpType, "SetValue", nullptr);

    if (! isMacro)
        tree.setProperty (PropertyIds::Enabled, true, nullptr);

    return tree;
}

bool NodeParameter::canFollow (const juce::var& description)
{
    const valuetree::Guard::ScopedEntry lock (link->treeLock.get());

    if (node == nullptr || link->network == nullptr)
        return false;

    if (findModulationSource (*link->network, description) != nullptr)
        return true;

    const auto* macro = findMacroParameter (*link->network, description);
    return macro != nullptr && (asMacro() == nullptr || ! asMacro()->leadsTo (*macro));
}

juce::var NodeParameter::addConnectionFrom (const juce::var& description)
{
    if (link->isOnAudioThread())
    {
        NetworkEdit::run (*link, [self = Ptr (this), description] (DspNetwork&) { self->addConnectionFrom (description); });
        return {};
    }

    auto range = DspHelpers::getRangeFromValueTree (data);

    const auto connect = [&] (auto& source, juce::ValueTree list, const juce::Identifier& type) -> juce::var
    {
        if (auto* existing = source.findConnectionTo (*this))
            return existing;

        {
            const NetworkEdit edit (*link);
            auto tree = createConnectionTree (type, node->getNodeId(), parameterId);
            DspHelpers::storeRangeInValueTree (tree, range);
            tree.setProperty (PropertyIds::Expression, juce::String(), nullptr);

            list.appendChild (tree, nullptr);
        }

        return source.findConnectionTo (*this);     // made at the end of the edit
    };

    const valuetree::Guard::ScopedEntry lock (link->treeLock.get());

    if (! canFollow (description))
    {
        reportObjectError ([&]
        {
            if (const auto* given = dynamic_cast<NodeBase*> (description.getObject()))
                return "A node is named by its id, which is " + given->getNodeId().quoted() + " here";

            return parameterId + " can't follow " + DspHelpers::getSourceNodeId (description).quoted() + ": nodes that send values, and parameters of containers, lead others";
        });

        return {};
    }

    if (auto* source = findModulationSource (*link->network, description))
    {
        range.skew = source->sendsEvenValues() ? 1.0 : range.skew;
        return connect (*source, source->getModulationTargetTree(), PropertyIds::ModulationTarget);
    }

    auto* macro = findMacroParameter (*link->network, description);
    return connect (*macro, macro->getConnectionTree(), PropertyIds::Connection);
}

//==============================================================================
void NodeBase::addBypassConnection (const juce::var& description)
{
    NetworkEdit::run (*link, [self = Ptr (this), description] (DspNetwork& network)
    {
        auto* macro = findMacroParameter (network, description);

        if (macro == nullptr)
            return;

        for (const auto& connection : macro->getConnectionTree())
            if (MacroParameter::isSwitch (connection) && connection[PropertyIds::NodeId].toString() == self->nodeId)
                return;

        auto tree = createConnectionTree (PropertyIds::Connection, self->nodeId, PropertyIds::Bypassed.toString());
        ParameterRange range (0.0, 1.0);
        range.start = 0.5;
        range.end = 1.1;
        range.interval = 0.5;
        DspHelpers::storeRangeInValueTree (tree, range);

        macro->getConnectionTree().appendChild (tree, nullptr);
    });
}

} // namespace scriptnode
