// A large signal graph in the editor: 300 nodes with 1,200 knobs, in chains beside each other.

#include "benchmarks/support/Limits.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "studio/graph/ScrollableParent.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/OffscreenWindow.h"

using namespace scriptnode;
using namespace orva::bench;

namespace
{

// Holds a network built from a tree: one split container with 10 chains of 30 compressors each.
// The IDs are given from the inside out: n1 to n30 are the nodes of the first chain, n31 is that
// chain, and the split comes last as n311.
struct LargeGraph
{
    static juce::ValueTree createTree()
    {
        constexpr auto numChains = 10, numNodes = 30;
        int id = 0;

        const auto createNode = [&] (const juce::String& path, juce::ValueTree nodes)
        {
            juce::ValueTree node (PropertyIds::Node, { { PropertyIds::ID, "n" + juce::String (++id) }, { PropertyIds::FactoryPath, path } });
            node.appendChild (nodes, nullptr);
            return node;
        };

        juce::ValueTree chains (PropertyIds::Nodes);

        for (int chain = 0; chain < numChains; ++chain)
        {
            juce::ValueTree nodes (PropertyIds::Nodes);

            // Each node gets a new empty list, because a ValueTree can have only one parent.
            for (int i = 0; i < numNodes; ++i)
                nodes.appendChild (createNode ("dynamics.comp", juce::ValueTree (PropertyIds::Nodes)), nullptr);

            chains.appendChild (createNode ("container.chain", nodes), nullptr);
        }

        return { PropertyIds::Network, {}, { createNode ("container.split", chains) } };
    }

    // The order matters: the script is built on the instance and the network on the script, and
    // they are destroyed in reverse.
    orva::test::HeadlessInstance instance;
    JavascriptMidiProcessor script { &instance, "Script" };
    const DspNetwork::Ptr network { new DspNetwork (script, createTree(), false) };
};

void openGraph (benchmark::State& state)
{
    const LargeGraph graph;

    for (auto _ : state)
    {
        // Built and destroyed in each pass, so the time covers opening and closing, but no
        // painting.
        const DspNetworkGraph::ScrollableParent editor (*graph.network);
        benchmark::DoNotOptimize (editor.getNumChildComponents());
    }

    atMost (state, cpuTime, 0.5);
}
BENCHMARK (openGraph)->Unit (benchmark::kMillisecond);

void paintGraph (benchmark::State& state)
{
    const LargeGraph graph;
    DspNetworkGraph::ScrollableParent editor (*graph.network);
    editor.setSize (1600, 900);
    orva::test::OffscreenWindow window (editor);
    const juce::Image screen (juce::Image::RGB, 1600, 900, true);

    for (auto _ : state)
    {
        juce::Graphics g (screen);
        // Paints the whole window each time, whether or not anything in it has changed.
        window.paintEntireComponent (g, true);
    }

    atMost (state, cpuTime, 16.0e-3);
}
BENCHMARK (paintGraph)->Unit (benchmark::kMillisecond);

} // namespace
