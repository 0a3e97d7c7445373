#include "scripting/content/ComponentNodes.h"

#include "scripting/content/PropertyIndex.h"

namespace orva::ScriptingApi
{

static int countNodesBelow (const juce::ValueTree& tree)
{
    auto count = tree.getNumChildren();

    for (const auto& child : tree)
        count += countNodesBelow (child);

    return count;
}

ComponentNodes::ComponentNodes (const juce::ValueTree& contentProperties) : tree (contentProperties), numNodes (countNodesBelow (tree))
{
    tree.addListener (this);
}

ComponentNodes::~ComponentNodes()
{
    tree.removeListener (this);
}

juce::ValueTree ComponentNodes::find (const juce::String& name)
{
    if (std::exchange (isOutdated, false))
    {
        nodes.clear();
        hasNamesakes = false;
        add (tree);
    }

    const auto found = nodes.find (name);
    return found != nodes.end() ? found->second : juce::ValueTree();
}

void ComponentNodes::add (const juce::ValueTree& node)
{
    if (node.hasType (TreeTypes::Component))
        hasNamesakes |= ! nodes.emplace (node[PropertyIds::id].toString(), node).second;

    for (const auto& child : node)
        add (child);
}

void ComponentNodes::remove (const juce::ValueTree& node)
{
    if (node.hasType (TreeTypes::Component))
        nodes.erase (node[PropertyIds::id].toString());

    for (const auto& child : node)
        remove (child);
}

//==============================================================================
void ComponentNodes::valueTreeChildAdded (juce::ValueTree&, juce::ValueTree& node)
{
    numNodes += 1 + countNodesBelow (node);

    if (! isOutdated)
        add (node);

    isOutdated |= hasNamesakes;
}

void ComponentNodes::valueTreeChildRemoved (juce::ValueTree&, juce::ValueTree& node, int)
{
    numNodes -= 1 + countNodesBelow (node);
    isOutdated |= hasNamesakes;

    if (! isOutdated)
        remove (node);
}

void ComponentNodes::valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier& property)
{
    isOutdated |= property == PropertyIds::id;
}

} // namespace orva::ScriptingApi
