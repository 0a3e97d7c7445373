#include "nodes/Nodes.h"
#include "nodes/network/ConnectionBase.h"
#include "nodes/network/DspHelpers.h"
#include "tests/nodes/TestGraph.h"

using namespace scriptnode;
using scriptnode::test::TestGraph;

using Values = std::vector<double>;

namespace
{
    /** A parameter whose node writes down what it hears, and for which voice. */
    struct RecordedParameter
    {
        explicit RecordedParameter (bool isPolyphonic) : graph ({ "core.gain" }, isPolyphonic)
        {
            auto& node = graph.getNode ("gain");
            auto tree = ParameterData ("Recorded", ParameterRange (0.0, 1.0), 0.5, {}).createValueTree();
            parameter = new NodeParameter (node, tree, [this] (double value)
            {
                heard.push_back (value);
                voices.push_back (graph.network->getLink().voiceIndex.getForThisThread());
            });

            const NetworkEdit edit (node.getLink());
            node.addParameter (parameter);
            graph.network->prepareToPlay (44100.0, 64);     // from now on the voices play it
        }

        Values take()       { voices.clear(); return std::exchange (heard, {}); }

        TestGraph graph;
        NodeParameter::Ptr parameter;
        Values heard;
        std::vector<int> voices;
    };
}

TEST_CASE ("Parameters: value, offset and factor")
{
    struct Step { const char* name; std::function<void (NodeParameter&)> change; Values single, polyphonic; };

    const Step steps[] =
    {
        { "nothing yet",        [] (auto&) {},                                      { 0.5 },    { 0.5 } },      // the stored value
        { "set",                [] (auto& p) { p.setValueAndStoreAsync (0.25); },   { 0.25 },   { 0.25 } },
        { "set it again",       [] (auto& p) { p.setValueAndStoreAsync (0.25); },   { 0.25 },   {} },
        { "add",                [] (auto& p) { p.addModulationValue (0.5); },       { 0.75 },   { 0.75 } },
        { "add the same",       [] (auto& p) { p.addModulationValue (0.5); },       {},         {} },
        { "replace the offset", [] (auto& p) { p.addModulationValue (0.25); },      { 0.5 },    { 0.5 } },
        { "multiply",           [] (auto& p) { p.multiplyModulationValue (0.5); },  { 0.25 },   { 0.25 } },
        { "set under both",     [] (auto& p) { p.setValueAndStoreAsync (1.0); },    { 0.625 },  { 0.625 } },
        { "clear them",         [] (auto& p) { p.clearModulationValues(); },        {},         {} },
        { "send it",            [] (auto& p) { p.addModulationValue (0.0); },       { 1.0 },    { 1.0 } },
        { "what is no number",  [] (auto& p) { p.setValueAndStoreAsync (std::nan ("")); }, {},  {} },
        { "a number again",     [] (auto& p) { p.setValueAndStoreAsync (0.75); },   { 0.75 },   { 0.75 } }
    };

    for (const auto isPolyphonic : { false, true })
    {
        RecordedParameter recorded (isPolyphonic);

        for (auto& step : steps)
        {
            CAPTURE (std::string (step.name));
            CAPTURE (isPolyphonic);
            step.change (*recorded.parameter);
            CHECK (recorded.take() == (isPolyphonic ? step.polyphonic : step.single));
        }

        CHECK (recorded.parameter->getValue() == 0.75);
    }
}

TEST_CASE ("Parameters: a voice has values of its own while it is rendered, and only for the thread that renders it")
{
    RecordedParameter recorded (true);
    auto& parameter = *recorded.parameter;
    auto& link = recorded.graph.network->getLink();
    recorded.take();

    {
        const ScopedVoice voice (link, 3);
        parameter.addModulationValue (0.5);
        parameter.multiplyModulationValue (2.0);
        CHECK (parameter.getModValue() == 2.0);
        CHECK (recorded.voices == std::vector { 3, 3 });
        CHECK (recorded.take() == Values { 1.0, 2.0 });

        std::thread ([&] { CHECK (parameter.getModValue() == 0.5); }).join();
    }

    CHECK (parameter.getModValue() == 0.5);

    // Now the voices differ, so each hears its own.
    parameter.setValueAndStoreAsync (1.0);
    CHECK (recorded.heard.size() == 256);
    CHECK (recorded.heard[2] == 1.0);
    CHECK (recorded.heard[3] == 3.0);
    CHECK (recorded.voices[3] == 3);
}

TEST_CASE ("Ranges are read from trees as they were entered")
{
    struct Case { std::initializer_list<juce::NamedValueSet::NamedValue> properties; double start, end, interval, skew; };

    const Case cases[] =
    {
        { {},                                                                       0.0, 1.0, 0.01, 1.0 },
        { { { "MinValue", 20.0 }, { "MaxValue", 20000.0 }, { "Inverted", true } },  20000.0, 20.0, 0.01, 1.0 },
        { { { "MinValue", 1.0 }, { "MaxValue", 0.0 } },                             0.0, 1.0, 0.01, 1.0 },
        { { { "MinValue", 5.0 }, { "MaxValue", 5.0 } },                             5.0, 5.01, 0.01, 1.0 },
        { { { "StepSize", 5.0 }, { "SkewFactor", 0.0 } },                           0.0, 1.0, 1.0, 0.001 },
        { { { "StepSize", 0.0 }, { "SkewFactor", 1000.0 } },                        0.0, 1.0, 0.0001, 100.0 }
    };

    for (auto& c : cases)
    {
        const auto range = DspHelpers::getRangeFromValueTree ({ "Parameter", c.properties });
        CHECK (range.start == c.start);
        CHECK (range.end == doctest::Approx (c.end));
        CHECK (range.interval == c.interval);
        CHECK (range.skew == c.skew);
    }
}

TEST_CASE ("Connections convert what they carry")
{
    const auto makeRange = [] (double start, double end, double skew) { ParameterRange r (0.0, 1.0); r.start = start; r.end = end; r.skew = skew; return r; };
    const auto identity = makeRange (0.0, 1.0, 1.0), frequency = makeRange (20.0, 20000.0, 0.2);

    struct Case { const char* converter; ParameterRange range; bool isInverted; double input, output; };

    const Case cases[] =
    {
        { "",                identity,  false, 1.5,    1.5 },
        { "Identity",        identity,  true,  1.5,    -0.5 },
        { "Identity",        frequency, false, 0.5,    644.375 },
        { "Identity",        frequency, false, 1.2,    20000.0 },
        { "Identity",        frequency, true,  1.2,    20.0 },
        { "SubtractFromOne", frequency, true,  0.0,    20000.0 },
        { "Decibel2Gain",    frequency, false, 0.0,    1.0 },
        { "Decibel2Gain",    frequency, false, -100.0, 0.0 },
        { "Gain2Decibel",    frequency, false, 0.0,    -100.0 },
        { "DryAmount",       frequency, false, 1.0,    -100.0 },
        { "WetAmount",       frequency, false, 2.0,    6.0206 },
        { "Other",           frequency, true,  0.25,   0.25 }
    };

    for (auto& c : cases)
    {
        CAPTURE (std::string (c.converter));
        auto result = std::numeric_limits<double>::quiet_NaN();
        DspHelpers::wrapIntoConversionLambda (juce::String (c.converter).isEmpty() ? juce::Identifier() : juce::Identifier (c.converter),
                                              [&result] (double v) { result = v; }, c.range, c.isInverted) (c.input);
        CHECK (result == doctest::Approx (c.output));
    }
}

TEST_CASE ("A formula of a connection takes the place of the target's range")
{
    registerNodes();
    TestGraph graph ({ "core.gain" });
    auto& root = *graph.network->getRootNode();

    {
        const NetworkEdit edit (root.getLink());
        juce::ValueTree (root.getValueTree()).getChildWithName (PropertyIds::Parameters)
            .appendChild ({ PropertyIds::Parameter, { { PropertyIds::ID, "Level" }, { PropertyIds::MinValue, 0.0 }, { PropertyIds::MaxValue, 2.0 }, { PropertyIds::Value, 0.0 } } }, nullptr);
    }

    const auto gain = graph.getNode ("gain").getParameter ("Gain");
    auto* connection = dynamic_cast<ConnectionBase*> (gain->addConnectionFrom (root.getNodeId() + ".Level").getObject());
    REQUIRE (connection != nullptr);
    CHECK (gain->getValue() == -100.0);     // at once: the saved graph would begin with it, too

    {
        const NetworkEdit edit (root.getLink());
        juce::ValueTree (connection->getValueTree()).setProperty (PropertyIds::Expression, "input * -12.0", nullptr);
    }

    CHECK (gain->getValue() == 0.0);
    root.getParameter ("Level")->setValueAndStoreAsync (1.0);
    CHECK (gain->getValue() == doctest::Approx (-6.0));

    // Under another name, too; a script that holds the old parameter sees that it is gone
    const auto old = root.getParameter ("Level");

    {
        const NetworkEdit edit (root.getLink());
        juce::ValueTree (old->getValueTree()).setProperty (PropertyIds::ID, "Volume", nullptr);
    }

    CHECK_FALSE (old->objectExists());
    REQUIRE (root.getParameter ("Volume") != nullptr);
    root.getParameter ("Volume")->setValueAndStoreAsync (2.0);
    CHECK (gain->getValue() == doctest::Approx (-12.0));
}
