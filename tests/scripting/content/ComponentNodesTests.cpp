#include "scripting/content/ComponentNodes.h"
#include "scripting/content/PropertyIndex.h"

#include <doctest/doctest.h>
#include <numeric>

using namespace orva::ScriptingApi;

static juce::ValueTree search (const juce::ValueTree& node, const juce::String& name)
{
    if (node.hasType (TreeTypes::Component) && node[PropertyIds::id].toString() == name)
        return node;

    for (const auto& child : node)
        if (auto found = search (child, name); found.isValid())
            return found;

    return {};
}

static int count (const juce::ValueTree& node)
{
    return std::accumulate (node.begin(), node.end(), node.getNumChildren(), [] (int sum, const auto& child) { return sum + count (child); });
}

TEST_CASE ("The nodes of controls are found by name and counted, however the interface's tree changes")
{
    juce::Random random (1);
    juce::ValueTree tree (TreeTypes::ContentProperties);
    ComponentNodes nodes (tree);

    // With many names there are seldom two alike.
    for (const auto numNames : { 5, 300 })
    {
        const auto anyName = [&] { return "C" + juce::String (random.nextInt (numNames)); };
        tree.removeAllChildren (nullptr);

        for (int i = 0; i < 3000; ++i)
        {
            auto node = search (tree, anyName()), parent = search (tree, anyName());
            parent = parent.isValid() ? parent : tree;

            switch (random.nextInt (4))
            {
                case 0:
                    if (node.isValid())
                        node.setProperty (PropertyIds::id, anyName(), nullptr);

                    break;

                case 1:
                    if (node.isValid() && parent != node && ! parent.isAChildOf (node))
                    {
                        node.getParent().removeChild (node, nullptr);
                        parent.addChild (node, random.nextInt (3) - 1, nullptr);
                    }

                    break;

                case 2:
                    node.getParent().removeChild (node, nullptr);
                    break;

                default:
                    parent.addChild ({ TreeTypes::Component, { { PropertyIds::id, anyName() } } }, random.nextInt (3) - 1, nullptr);
                    break;
            }

            const auto name = anyName();
            REQUIRE (nodes.find (name) == search (tree, name));
            REQUIRE (nodes.getNumNodes() == count (tree));
        }
    }
}
