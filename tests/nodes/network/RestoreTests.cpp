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

    // Values that the state doesn't have return to the start.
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

TEST_CASE ("Two macro parameters that switch one node: it is on or off after loading, too")
{
    TestGraph graph ({ "core.gain" });
    auto& root = *graph.network->getRootNode();

    for (const auto* id : { "First", "Second" })
    {
        addMacro (root, id);
        graph.getNode ("gain").addBypassConnection ("graph." + juce::String (id));
    }

    const auto isOff = [] (const TestGraph& g)
    {
        g.network->copyTree();      // with what was asked for
        return g.getNode ("gain").isBypassed();
    };

    for (const auto& [id, value] : { std::pair { "First", 1.0 }, { "Second", 1.0 }, { "First", 0.0 }, { "Second", 0.0 }, { "First", 1.0 } })
    {
        root.getParameter (id)->setValueAndStoreAsync (value);
        CHECK (isOff (graph) == (root.getParameter ("Second")->getValue() < 0.5));
        CHECK (isOff (TestGraph (graph.network->copyTree())) == isOff (graph));
    }

    // When the second one goes, the first one has the say.
    {
        const NetworkEdit edit (root.getLink());
        juce::ValueTree (root.getValueTree()).getChildWithName (PropertyIds::Parameters).removeChild (1, nullptr);
    }

    CHECK_FALSE (isOff (graph));
    CHECK (graph.getNode ("gain").getValueTree()[PropertyIds::DynamicBypass].toString() == root.getNodeId() + ".First");
}

TEST_CASE ("A project has what a host has turned, though a macro parameter drives it")
{
    TestGraph graph (juce::StringArray {});
    auto& root = *graph.network->getRootNode();

    for (const auto* id : { "Driven", "Driver" })
        addMacro (root, id);

    root.getParameter ("Driven")->addConnectionFrom ("graph.Driver");
    TestGraph other (graph.network->copyTree());
    root.getParameter ("Driver")->setValueAndStoreAsync (0.5);
    root.getParameter ("Driven")->setValueAndStoreAsync (0.75);
    other.network->restoreValues (graph.network->copyTree(), {});
    CHECK (other.network->copyTree().isEquivalentTo (graph.network->copyTree()));
    CHECK (other.network->getRootNode()->getParameter ("Driven")->getValue() == 0.75);
}

TEST_CASE ("A knob behind a macro parameter is saved where that stands, though notes move it")
{
    TestGraph graph ({ "core.gain" }, true);
    auto& root = *graph.network->getRootNode();
    addMacro (root, "Velocity");
    addMacro (root, "Amount");
    const auto velocity = root.getParameter ("Velocity"), amount = root.getParameter ("Amount");
    auto* connection = dynamic_cast<ConnectionBase*> (amount->addConnectionFrom ("graph.Velocity").getObject());

    {
        const NetworkEdit edit (root.getLink());
        juce::ValueTree (connection->getValueTree()).setProperty (PropertyIds::OpType, "Add", nullptr);
    }

    {
        const ScopedVoice note (root.getLink(), 3);
        velocity->setValueAndStoreAsync (0.75);
    }

    graph.getNode ("gain").getParameter ("Smoothing")->addConnectionFrom ("graph.Amount");

    for (const auto value : { 0.5, 0.75 })
    {
        amount->setValueAndStoreAsync (value);
        const auto saved = graph.network->copyTree();
        CHECK (TestGraph (saved.createCopy(), true).network->copyTree().isEquivalentTo (saved));
    }
}

TEST_CASE ("A node that a script has taken out of the graph has what its macro parameter says, also after loading")
{
    TestGraph graph ({ "core.gain" });
    addMacro (*graph.network->getRootNode(), "Amount");
    const auto smoothing = graph.getNode ("gain").getParameter ("Smoothing");
    smoothing->addConnectionFrom ("graph.Amount");
    graph.getNode ("gain").setParent ({}, 0);

    const auto saved = graph.network->copyTree();
    const auto value = smoothing->getValue();
    graph.set ("graph", "Amount", 0.75);
    CHECK (smoothing->getValue() > value);
    graph.network->restoreValues (saved, {});
    CHECK (smoothing->getValue() == value);
}

static int countConnections (const juce::ValueTree& tree)
{
    return std::accumulate (tree.begin(), tree.end(), tree.hasType (PropertyIds::Connection) ? 1 : 0, [] (int sum, const auto& child) { return sum + countConnections (child); });
}

TEST_CASE ("No macro parameter drives itself, whoever connects them")
{
    TestGraph graph ({ "container.chain", "core.gain" });
    auto& root = *graph.network->getRootNode();
    auto& chain = graph.getNode ("chain");

    for (const auto* id : { "A", "B" })
        addMacro (root, id);

    addMacro (chain, "C");

    const auto a = root.getParameter ("A"), b = root.getParameter ("B"), c = chain.getParameter ("C");
    REQUIRE (b->addConnectionFrom ("graph.A").isObject());
    REQUIRE (c->addConnectionFrom ("graph.B").isObject());
    REQUIRE (graph.getNode ("gain").getParameter ("Smoothing")->addConnectionFrom ("chain.C").isObject());
    CHECK (a->addConnectionFrom ("chain.C").isVoid());
    CHECK (a->addConnectionFrom ("graph.A").isVoid());
    CHECK_FALSE (b->canFollow ("chain.C"));

    // In the tree, whether it is changed or loaded, one of the four doesn't stay.
    const juce::ValueTree back (PropertyIds::Connection, { { PropertyIds::NodeId, "graph" }, { PropertyIds::ParameterId, "A" } });
    auto damaged = graph.network->copyTree();
    REQUIRE (countConnections (damaged) == 3);
    damaged.getChild (0).getChildWithName (PropertyIds::Nodes).getChild (0).getChildWithName (PropertyIds::Parameters).getChild (0)
        .getChildWithName (PropertyIds::Connections).appendChild (back.createCopy(), nullptr);
    REQUIRE (countConnections (damaged) == 4);
    CHECK (countConnections (TestGraph (damaged).network->copyTree()) == 3);

    {
        const NetworkEdit edit (root.getLink());
        c->asMacro()->getConnectionTree().appendChild (back, nullptr);
    }

    CHECK (countConnections (graph.network->copyTree()) == 3);
}

TEST_CASE ("An endless chain of macro parameters takes no stack away")
{
    auto tree = TestGraph::createTree ({});
    auto parameters = tree.getChild (0).getOrCreateChildWithName (PropertyIds::Parameters, nullptr);

    for (int i = 0; i < 5000; ++i)
    {
        const juce::ValueTree connection (PropertyIds::Connection, { { PropertyIds::NodeId, "graph" }, { PropertyIds::ParameterId, "p" + juce::String (i + 1) }, { PropertyIds::MaxValue, 1.0 } });
        parameters.appendChild ({ PropertyIds::Parameter, { { PropertyIds::ID, "p" + juce::String (i) }, { PropertyIds::MaxValue, 1.0 } }, { { PropertyIds::Connections, {}, { connection } } } }, nullptr);
    }

    const TestGraph graph (tree);
    graph.set ("graph", "p0", 0.5);
    CHECK (graph.getNode ("graph").getParameter ("p1")->getValue() == 0.5);
    CHECK (graph.getNode ("graph").getParameter ("p4999")->getValue() == 0.0);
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

TEST_CASE ("Each macro parameter of a container keeps a name of its own, by which connections find it")
{
    TestGraph graph ({ "container.chain" });
    auto& chain = graph.getNode ("chain");

    for (const auto* name : { "A", "B" })
    {
        addMacro (*graph.network->getRootNode(), name);
        addMacro (chain, name);
        chain.getParameter (name)->addConnectionFrom ("graph." + juce::String (name));
    }

    for (const auto& [wanted, given] : { std::pair ("A", "A1"), { "", "A1" }, { "C", "C" } })
    {
        const auto second = chain.getParameters()[1]->getValueTree();

        {
            const NetworkEdit edit (graph.network->getLink());
            juce::ValueTree (second).setProperty (PropertyIds::ID, wanted, nullptr);
        }

        CHECK (second[PropertyIds::ID] == juce::var (given));
        graph.set ("graph", "A", 0.3);
        graph.set ("graph", "B", 0.6);
        CHECK (chain.getParameters()[0]->getValue() == doctest::Approx (0.3));
        CHECK (chain.getParameters()[1]->getValue() == doctest::Approx (0.6));
    }
}
