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

TEST_CASE ("Two macro parameters that do the same to a knob: it stands there after loading, too")
{
    for (const auto* operation : { "SetValue", "Multiply", "Add" })
    {
        CAPTURE (std::string (operation));
        TestGraph graph ({ "core.gain" });
        auto& root = *graph.network->getRootNode();
        const auto knob = graph.getNode ("gain").getParameter ("Smoothing");

        for (const auto* id : { "First", "Second" })
        {
            addMacro (root, id);
            auto* connection = dynamic_cast<ConnectionBase*> (knob->addConnectionFrom ("graph." + juce::String (id)).getObject());
            REQUIRE (connection != nullptr);
            const NetworkEdit edit (root.getLink());
            juce::ValueTree (connection->getValueTree()).setProperty (PropertyIds::OpType, operation, nullptr);
        }

        const auto getLoadedValue = [&] { return TestGraph (graph.network->copyTree()).getNode ("gain").getParameter ("Smoothing")->getModValue(); };

        root.getParameter ("Second")->setValueAndStoreAsync (0.5);
        root.getParameter ("First")->setValueAndStoreAsync (0.75);
        const auto value = knob->getModValue();
        CHECK (getLoadedValue() == doctest::Approx (value));

        {
            const NetworkEdit edit (root.getLink());
            juce::ValueTree (root.getValueTree()).getChildWithName (PropertyIds::Parameters).removeChild (1, nullptr);
        }

        CHECK (knob->getModValue() > value);        // now the first one counts
        CHECK (getLoadedValue() == doctest::Approx (knob->getModValue()));
    }
}

TEST_CASE ("A connection goes with the macro parameter that it leads to")
{
    TestGraph graph ({ "container.chain" });
    addMacro (*graph.network->getRootNode(), "Outer");
    addMacro (graph.getNode ("chain"), "Inner");
    graph.getNode ("chain").getParameter ("Inner")->addConnectionFrom ("graph.Outer");
    const auto connections = graph.network->getRootNode()->getParameter ("Outer")->asMacro()->getConnectionTree();
    REQUIRE (connections.getNumChildren() == 1);

    {
        const NetworkEdit edit (graph.network->getLink());
        juce::ValueTree (graph.getNode ("chain").getValueTree()).getChildWithName (PropertyIds::Parameters).removeAllChildren (nullptr);
    }

    CHECK (connections.getNumChildren() == 0);
}
