#include "nodes/algorithm/ParameterData.h"
#include "nodes/network/MacroParameter.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/Messages.h"

using namespace scriptnode;
using scriptnode::test::TestGraph;

static void addMacro (const NodeBase& container, const char* id)
{
    const NetworkEdit edit (container.getLink());
    juce::ValueTree (container.getValueTree()).getOrCreateChildWithName (PropertyIds::Parameters, nullptr)
        .appendChild (ParameterData (id, ParameterRange (0.0, 1.0), 0.25, {}).createValueTree(), nullptr);
}

TEST_CASE ("Connections to macro parameters come back, whichever container has them")
{
    TestGraph graph ({ "core.peak", "container.chain", "container.split" });
    addMacro (*graph.network->getRootNode(), "Whole");
    addMacro (graph.getNode ("chain"), "First");
    addMacro (graph.getNode ("split"), "Second");

    graph.network->getRootNode()->getParameter ("Whole")->addConnectionFrom ("peak");           // a source drives its own chain
    graph.getNode ("split").getParameter ("Second")->addConnectionFrom ("graph.Whole");
    graph.getNode ("split").getParameter ("Second")->addConnectionFrom ("chain.First");         // which is made earlier
    const auto saved = graph.network->copyTree();

    TestGraph loaded (saved.createCopy());
    CHECK (loaded.network->copyTree().toXmlString() == saved.toXmlString());
}

TEST_CASE ("A node is as it was last asked to be, and as a preset has it")
{
    TestGraph graph ({ "core.peak", "core.gain" });
    auto& gain = graph.getNode ("gain");
    const auto start = graph.network->copyTree();

    // A script switches it off, and the callback of a restored control on again.
    gain.setBypassed (true);
    gain.setBypassed (false);
    orva::test::pumpMessages (100);
    CHECK_FALSE (gain.isBypassed());

    gain.setBypassed (true);
    CHECK (orva::test::waitUntil ([&] { return gain.isBypassed(); }));
    graph.network->restoreValues (start, {});       // from before it was ever switched off
    CHECK_FALSE (gain.isBypassed());

    // Its knob belongs to the player, though something else turns it now.
    const auto parameter = gain.getParameter ("Gain");
    parameter->setValueAndStoreAsync (-6.0);
    orva::test::pumpMessages (50);
    const auto saved = graph.network->copyTree();
    parameter->addConnectionFrom ("peak");
    graph.render (512);
    graph.network->restoreValues (saved, {});
    CHECK (parameter->getValue() == -100.0);
    CHECK (static_cast<double> (parameter->getValueTree()[PropertyIds::Value]) == -6.0);

    // What the state doesn't know returns to the start.
    graph.network->restoreValues ({}, start);
    CHECK (static_cast<double> (parameter->getValueTree()[PropertyIds::Value]) == 0.0);
}
