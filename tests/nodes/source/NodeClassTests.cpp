#include "base/trees/ValueTreeConversion.h"
#include "nodes/Nodes.h"
#include "nodes/network/ConnectionBase.h"
#include "nodes/source/CodeHelpers.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/TestHome.h"

using namespace scriptnode;
using scriptnode::test::TestGraph;

static const auto expectedClass = R"(
namespace graph1_impl
{

// Template Alias Definition =======================================================
using chain_ = container::chain<skip<core::gain>>;
using graph1_ = container::chain<chain_, wrap::mod<core::peak>>;

struct instance: public hardcoded<graph1_>
{
    SET_ORVA_NODE_ID ("graph1");
    GET_SELF_AS_OBJECT (instance);
    SET_ORVA_NODE_IS_MODULATION_SOURCE (false);
    
    String getSnippetText() const override
    {
        return "SNIPPET";
    }
    
    void createParameters(Array<ParameterData>& data)
    {
        // Node Registration ===============================================================
        registerNode(FIND_NODE(obj, 0, 0), "gain");
        registerNode(FIND_NODE(obj, 1), "peak");
        
        // Parameter Initalisation =========================================================
        setParameterDefault("gain.Gain", 0.681639);
        setParameterDefault("gain.Smoothing", 20.0);
        
        // Setting node properties =========================================================
        setNodeProperty("gain.ResetValue", 0.5, false);
        setNodeProperty("gain.UseResetValue", true, false);
        
        // Internal Modulation =============================================================
        {
            auto mod_target1 = getParameter("gain.Smoothing", { 0.0, 1000.0, 0.1, 0.30103 });
            auto f =  [mod_target1](double input)
            {
                mod_target1(input);
            };
            
            
            setInternalModulationParameter(FIND_NODE(obj, 1), f);
        }
        
        // Parameter Callbacks =============================================================
        {
            ParameterData p("Level", { -20.0, 0.0, 0.01, 1.0 });
            p.setDefaultValue(-5.0);
            
            auto param_target1 = getParameter("gain.Gain", { 0.0, 1.0, 0.0, 1.0 });
            
            p.setCallback( [param_target1, outer = p.range](double input)
            {
                input = outer.convertTo0to1(input);
                param_target1(omath::sin(input));
            });
            data.add(std::move(p)); 
        }
    }
    
};

REGISTER_MONO;

}


using graph1 = graph1_impl::instance;
)";

TEST_CASE ("export: a container becomes a class")
{
    registerNodes();
    TestGraph graph ({ "container.chain", "core.peak" });
    auto& root = *graph.network->getRootNode();

    {
        const NetworkEdit edit (root.getLink());
        const auto gain = graph.network->create ("core.gain", "gain");
        gain->setParent (&graph.getNode ("chain"), 0);
        gain->setNodeProperty ("ResetValue", 0.5);
        gain->setNodeProperty ("UseResetValue", true);
        juce::ValueTree (gain->getValueTree()).setProperty (PropertyIds::Bypassed, true, nullptr);
        juce::ValueTree (root.getValueTree()).getChildWithName (PropertyIds::Parameters)
            .appendChild ({ PropertyIds::Parameter, { { PropertyIds::ID, "Level" }, { PropertyIds::MinValue, -20.0 }, { PropertyIds::MaxValue, 0.0 }, { PropertyIds::Value, -5.0 } } }, nullptr);
    }

    auto* level = dynamic_cast<ConnectionBase*> (graph.getNode ("gain").getParameter ("Gain")->addConnectionFrom (root.getNodeId() + ".Level").getObject());
    REQUIRE (level != nullptr);
    graph.getNode ("gain").getParameter ("Smoothing")->addConnectionFrom ("peak");

    {
        const NetworkEdit edit (root.getLink());
        juce::ValueTree (level->getValueTree()).setProperty (PropertyIds::Expression, "Math.sin(input)", nullptr);
    }

    const auto text = root.createCppClass (true);
    CHECK (text.contains ("REGISTER_MONO;\n\n}\n") );
    CHECK (text.contains ("};\r\n\r\n"));
    CHECK (text.replace (orva::compressValueTree (root.getValueTree()), "SNIPPET").removeCharacters ("\r") == expectedClass);
}

TEST_CASE ("export: a knob in decibels stays one")
{
    registerNodes();
    const TestGraph graph ({ "math.mul" });
    auto& root = *graph.network->getRootNode();

    {
        const NetworkEdit edit (root.getLink());
        juce::ValueTree (root.getValueTree()).getChildWithName (PropertyIds::Parameters)
            .appendChild ({ PropertyIds::Parameter, { { PropertyIds::ID, "Volume" }, { PropertyIds::MinValue, -100.0 }, { PropertyIds::MaxValue, 0.0 } },
                            { { PropertyIds::Connections, {}, { { PropertyIds::Connection, { { PropertyIds::NodeId, "mul" }, { PropertyIds::ParameterId, "Value" }, { PropertyIds::OpType, "SetValue" },
                                                                                           { PropertyIds::Converter, "Decibel2Gain" }, { PropertyIds::MaxValue, 2.0 } } } } } } }, nullptr);
    }

    const auto text = root.createCppClass (true);
    CHECK (text.contains ("getParameter(\"mul.Value\", { 0.0, 1.0, 0.0, 1.0 });"));       // factors as they are
    CHECK (text.contains ("addConversion(ConverterIds::Decibel2Gain);"));
    CHECK (text.contains ("param_target1(outer.convertFrom0to1(input));"));
}

TEST_CASE ("export: classes stand in files, and one file includes them all")
{
    const auto folder = orva::test::testHome().getChildFile ("nodes");
    CHECK (CodeHelpers::writeNodeClassFile ("filter", "text", folder, "custom").failed());
    folder.createDirectory();
    CHECK (CodeHelpers::writeNodeClassFile ("filter", "text", folder, "custom").wasOk());
    CHECK (CodeHelpers::writeNodeClassFile ("../gain", "", folder, "custom").wasOk());

    const auto read = [&] (const char* name)
    {
        juce::MemoryBlock bytes;
        folder.getChildFile (name).loadFileAsData (bytes);
        return bytes.toString();
    };

    CHECK (read ("filter.cpp") == "\r\nnamespace scriptnode\r\n{\r\n\r\n/* Autogenerated code. Might get overwritten, so don't edit it. */\r\n"
                                  "using namespace juce;\r\nusing namespace orva;\r\n\r\n\r\nnamespace custom\r\n{\r\n\r\ntext\r\n}\r\n\r\n\r\n}\r\n\r\n");
    CHECK (folder.getNumberOfChildFiles (juce::File::findFiles) == 3);
    CHECK (read ("includes.cpp").length() == juce::String ("#include \"filter.cpp\"\r\n#include \"..gain.cpp\"\r\n").length());
}

TEST_CASE ("export: texts stay texts, and a MIDI chain says that it is no source of modulation")
{
    const TestGraph graph (TestGraph::createTree ({ "core.timer" }, 2, "container.midichain"));
    graph.getNode ("timer").setNodeProperty ("Callback", "a\"b\\c");
    const auto text = graph.network->getRootNode()->createCppClass (true);
    CHECK (text.contains (R"(setNodeProperty("timer.Callback", "a\"b\\c", )"));
    CHECK (text.contains ("SET_ORVA_NODE_IS_MODULATION_SOURCE (false);"));
}

TEST_CASE ("export: nodes may have names that are none in C++")
{
    auto tree = TestGraph::createTree ({ "core.jit" });
    tree.getChild (0).setProperty (PropertyIds::ID, "2nd Low-Cut", nullptr).getChildWithName (PropertyIds::Nodes).getChild (0).setProperty (PropertyIds::ID, "My Code", nullptr);
    const auto text = TestGraph (tree).network->getRootNode()->createCppClass (true).removeCharacters ("\r");

    for (const auto* line : { "namespace _2nd_Low_Cut_impl\n", "using _2nd_Low_Cut_ = container::chain<My_Code>;\n", "SET_ORVA_NODE_ID (\"2nd Low-Cut\");\n",
                              "namespace My_Code_impl\n", "using My_Code = hardcoded_jit<My_Code_impl::instance, 1>;\n", "SET_ORVA_NODE_ID (\"My Code\");\n", "\"My Code\");\n" })
        CHECK_MESSAGE (text.contains (line), line);
}

static const auto expectedProgramClass = R"(
namespace jit_impl
{

struct instance: public jit_base
{
    // Definitions =====================================================================
    
    SET_ORVA_NODE_ID ("jit");
    SET_ORVA_FRAME_CALLBACK (Sample);
    SET_ORVA_BLOCK_CALLBACK (Sample);
    
    // SNEX code body ==================================================================
    float processSample (float x)
    {
        return x - (1.0f - 0.5f);
    }
    // Autogenerated empty functions ===================================================
    
    String getSnippetText() const override
    {
        return "SNIPPET";
    }
    
};
REGISTER_MONO_SNEX;

}

using jit = hardcoded_jit<jit_impl::instance, 1>;

)";

TEST_CASE ("export: formulas compute the same as in the graph")
{
    registerNodes();
    TestGraph graph ({ "core.simple_jit", "core.peak", "core.gain" });
    graph.getNode ("simple_jit").setNodeProperty ("Code", "input - 1 - 2");
    auto* connection = dynamic_cast<ConnectionBase*> (graph.getNode ("gain").getParameter ("Gain")->addConnectionFrom ("peak").getObject());
    REQUIRE (connection != nullptr);

    for (const auto* text : { "Math.max (1 / input * 2, 0)", "Math.max (" })
    {
        const NetworkEdit edit (graph.network->getLink());
        juce::ValueTree (connection->getValueTree()).setProperty (PropertyIds::Expression, text, nullptr);
    }

    const auto text = graph.network->getRootNode()->createCppClass (true);
    CHECK (text.contains ("setNodeProperty(\"simple_jit.Code\", \"input - 1 - 2\", "));     // the node there compiles it as well
    CHECK (text.contains ("(omath::max (1.0 / (input * 2.0), 0.0));"));
}

TEST_CASE ("export: a program is a class of its own, or one inside that of its container")
{
    const TestGraph graph ({ "core.jit" });
    auto& node = graph.getNode ("jit");
    node.setNodeProperty ("Code", "float processSample (float x)\n{\n\treturn x - 1.0f - 0.5f;\n}");
    node.setNodeProperty ("Code", "is being written");

    CHECK (node.createCppClass (false) == "jit");
    const auto own = node.createCppClass (true).removeCharacters ("\r").replace (orva::compressValueTree (node.getValueTree()), "SNIPPET").toStdString();
    const auto outer = graph.network->getRootNode()->createCppClass (true).removeCharacters ("\r");
    CHECK (own == expectedProgramClass);
    CHECK (outer.contains ("// Inner SNEX classes ==============================================================\n\nnamespace jit_impl\n"));
    CHECK (outer.contains ("using graph1_ = container::chain<jit>;\n"));
}
