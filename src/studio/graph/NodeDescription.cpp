/*
 * Looks up the help for a kind of node in an embedded text and describes such a node as Markdown.
 * The text is parsed once into a map, from which getNodeHelp returns references. describeNode
 * makes a temporary network with one node of the kind and reads the parameters and properties from
 * that node; the neighbour lends only its script processor and whether it is polyphonic.
 */
#include "studio/graph/NodeDescription.h"
#include <map>

#include "nodes/NodeFactories.h"
#include "nodes/network/DspHelpers.h"
#include "nodes/network/DspNetwork.h"
#include "nodes/network/ModulationSourceNode.h"
#include "studio/HelpData.h"
#include "studio/graph/UserEdit.h"

namespace scriptnode
{

const NodeHelp& getNodeHelp (const juce::String& factoryPath)
{
    // Filled at the first call and constant afterwards, so the returned references stay valid.
    static const auto all = []
    {
        std::map<juce::String, NodeHelp> nodes;

        // A line "core.gain (volume level): Changes the volume." gives the path "core.gain", the
        // words "volume level" and the text "Changes the volume." If a path occurs twice, the
        // later line wins.
        for (const auto& line : juce::StringArray::fromLines (juce::String::fromUTF8 (orva::help::nodes.data)))
            if (const auto path = line.upToFirstOccurrenceOf (" (", false, false); path.containsChar ('.') && ! path.startsWith ("//"))
                nodes[path] = { line.fromFirstOccurrenceOf ("(", false, false).upToFirstOccurrenceOf ("): ", false, false),
                                line.fromFirstOccurrenceOf ("): ", false, false) };

        return nodes;
    }();

    static const NodeHelp none;
    const auto found = all.find (factoryPath);
    return found != all.end() ? found->second : none;
}

static juce::String describeValues (const NodeParameter& parameter)
{
    if (! parameter.getValueNames().isEmpty())
        return parameter.getValueNames().joinIntoString (", ");

    const auto& data = parameter.getValueTree();
    return juce::String (static_cast<float> (data[PropertyIds::MinValue])) + " to " + juce::String (static_cast<float> (data[PropertyIds::MaxValue]));
}

static juce::String describeStart (const NodeParameter& parameter)
{
    const auto range = DspHelpers::getRangeFromValueTree (parameter.getValueTree()).getRange();
    // A stored value of 30 in a range that ends at 24 is shown as 24.
    const auto value = range.clipValue (parameter.getValue());      // as the knob does
    const auto& names = parameter.getValueNames();
    // The value serves as an index into the names: 1.0 shows the second one. juce::StringArray
    // answers an index out of range with an empty string.
    return names.isEmpty() ? juce::String (static_cast<float> (value)) : names[juce::roundToInt (value)];
}

juce::String describeNode (const NodeBase& neighbour, const juce::String& factoryPath)
{
    const auto isPolyphonic = neighbour.getLink().isPolyphonic;

    // Both tests come before the network is made, since it needs a processor and a known kind of
    // node.
    if (neighbour.getScriptProcessor() == nullptr || findNodeForm (factoryPath, isPolyphonic) == nullptr)
        return {};

    const juce::ValueTree tree (PropertyIds::Network, {}, { { PropertyIds::Node, { { PropertyIds::ID, "node" }, { PropertyIds::FactoryPath, factoryPath } } } });
    const DspNetwork::Ptr network = new DspNetwork (*neighbour.getScriptProcessor(), tree, isPolyphonic);
    // Declared after the network, so the lock is released before the temporary network goes.
    const TreeReader lock (*network);
    auto* node = network->getRootNode();

    if (node == nullptr)
        return {};

    auto text = "### " + factoryPath + "\n" + getNodeHelp (factoryPath).text + "\n\n";

    if (const auto* source = node->asModulationSource(); source != nullptr && source->isModulationSource())
        text << "Drives parameters of other nodes.\n\n";

    if (node->isSharedByVoices())
        text << "All voices share it: notes that sound together disturb each other here.\n\n";

    if (node->getParameters().empty())
        text << "It has no parameters.\n\n";
    else
        text << "| Parameter | Values | At first |\n| --- | ---- | --- |\n";

    for (const auto& parameter : node->getParameters())
        text << "| " << parameter->getParameterId() << " | " << describeValues (*parameter) << " | " << describeStart (*parameter) << " |\n";

    juce::StringArray properties;

    for (const auto& property : node->getValueTree().getChildWithName (PropertyIds::Properties))
        properties.add (property[PropertyIds::ID].toString());

    if (! properties.isEmpty())
        text << "\nProperties: " << properties.joinIntoString (", ") << "\n";

    return text;
}

} // namespace scriptnode
