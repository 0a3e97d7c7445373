#include "core/controller/CodeHandler.h"
#include "core/data/SliderPackProcessor.h"
#include "nodes/algorithm/WrapperNode.h"
#include "nodes/core/Sequencer.h"
#include "nodes/core/TableNode.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/Messages.h"

using namespace scriptnode;
using scriptnode::test::TestGraph;

/** The value that the samples of a constant block get. */
static float processConstant (TestGraph& graph, float value)
{
    TestGraph::Sound sound (2, 64);

    for (int c = 0; c < 2; ++c)
        juce::FloatVectorOperations::fill (sound.getWritePointer (c), value, 64);

    graph.process (sound);
    CHECK (sound.getSample (0, 63) == sound.getSample (1, 0));
    return sound.getSample (0, 0);
}

TEST_CASE ("Sequencer: the level of the signal chooses a slider of the module")
{
    TestGraph graph ({ "core.seq" });
    CHECK (processConstant (graph, 0.5f) == 0.5f);    // the module has no slider pack yet

    graph.instance.script.getOrCreateSliderPack (0);
    auto& pack = *graph.instance.script.getSliderPackData (0);
    pack.setNumSliders (8);

    for (int i = 0; i < 8; ++i)
        pack.setValue (i, static_cast<float> (i) * 0.125f, juce::dontSendNotification);

    for (const auto& [level, slider] : { std::pair { 0.5f, 4 }, { -0.3f, 2 }, { 1.5f, 7 }, { 0.0f, 0 } })
    {
        CHECK (processConstant (graph, level) == static_cast<float> (slider) * 0.125f);
        CHECK (pack.getDisplayedIndex() == slider);
    }

    // Somebody moves the slider, or chooses another pack, while the signal stays where it is
    pack.setValue (0, 0.7f, juce::sendNotification);
    CHECK (processConstant (graph, 0.0f) == 0.7f);
    graph.instance.script.getOrCreateSliderPack (1);
    graph.instance.script.getSliderPackData (1)->setValue (0, 0.3f, juce::sendNotification);
    graph.set ("seq", "SliderPack", 1.0);
    CHECK (processConstant (graph, 0.0f) == 0.3f);
}

TEST_CASE ("Table: the level of the signal is looked up in a table of the module")
{
    TestGraph graph ({ "core.table" });
    graph.instance.script.getOrCreateTable (0);
    auto& table = *graph.instance.script.getTable (0);
    table.setGraphPoints ({ Table::GraphPoint { 0.0f, 1.0f, 0.5f }, Table::GraphPoint { 1.0f, 0.0f, 0.5f } });
    table.fillLookUpTable();

    for (const auto& [level, value] : { std::pair { 0.0f, 1.0f }, { -0.25f, 0.75f }, { 2.0f, 0.0f } })
        CHECK (processConstant (graph, level) == doctest::Approx (value).epsilon (0.01));
}

TEST_CASE ("Each voice keeps the slider pack, the table and the note length that its velocity has chosen when another one begins")
{
    for (const auto& [path, parameter] : { std::pair { "core.seq", "SliderPack" }, { "core.table", "TableIndex" }, { "core.tempo_sync", "Tempo" } })
    {
        // The graph editor shows them when the script has made them, also before a note has read them
        const auto isShown = [] (TestGraph& graph)
        {
            auto& algorithm = dynamic_cast<WrapperNode&> (*graph.network->getNodes()[1]).getAlgorithm();
            auto* table = dynamic_cast<TableNode*> (&algorithm);
            auto* sequencer = dynamic_cast<seq_impl<numPolyVoices>*> (&algorithm);
            return (table == nullptr || table->getTable() != nullptr) && (sequencer == nullptr || sequencer->getSliderPack() != nullptr);
        };

        const auto playSoftNote = [&isShown, path = juce::String (path), parameter = juce::String (parameter)] (bool isAlone)
        {
            TestGraph graph ({ "core.midi", path, "math.add" }, true);
            auto& module = graph.instance.script;

            for (int i = 0; i < 2; ++i)
            {
                module.getOrCreateSliderPack (i);
                module.getSliderPackData (i)->setNumSliders (1);
                module.getSliderPackData (i)->setValue (0, 0.25f + static_cast<float> (i), juce::dontSendNotification);
                module.getOrCreateTable (i);
                module.getTable (i)->setGraphPoints ({ Table::GraphPoint { 0.0f, 0.25f + 0.5f * static_cast<float> (i), 0.5f }, Table::GraphPoint { 1.0f, 0.0f, 0.5f } });
                module.getTable (i)->fillLookUpTable();
            }

            CHECK (isShown (graph));
            const auto source = path.fromFirstOccurrenceOf (".", false, false);
            graph.set ("midi", "Mode", 1.0);
            graph.getNode (source).getParameter (parameter)->addConnectionFrom ("midi");
            graph.getNode ("add").getParameter ("Value")->addConnectionFrom (source);
            graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 1 });

            if (! isAlone)
            {
                graph.network->startVoice (4, { OrvaEvent::Type::NoteOn, 60, 127 });
                graph.render (64, 4);
            }

            return graph.render (64, 3).getSample (0, 0);
        };

        CAPTURE (std::string (path));
        CHECK (playSoftNote (true) > 0.0f);
        CHECK (playSoftNote (false) == playSoftNote (true));
    }
}

TEST_CASE ("Table: a parameter that is connected while notes sound gets the value of each")
{
    TestGraph graph ({ "core.table", "math.add" }, true);
    graph.instance.script.getOrCreateTable (0);

    const auto play = [&graph] (int voice, float level)
    {
        TestGraph::Sound sound (1, 64);
        juce::FloatVectorOperations::fill (sound.getWritePointer (0), level, 64);
        graph.process (sound, voice);
        return sound.getSample (0, 0);
    };

    for (const auto voice : { 3, 4 })
        graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, 60, 100 });

    const auto soft = play (3, 0.25f), loud = play (4, 0.75f);
    graph.getNode ("add").getParameter ("Value")->addConnectionFrom ("table");
    CHECK (play (3, 0.25f) == 2.0f * soft);
    CHECK (play (4, 0.75f) == 2.0f * loud);
}

TEST_CASE ("Timer: a voice begins without the value of the note that it has played before")
{
    TestGraph graph ({ "core.timer" }, true);
    REQUIRE (graph.instance.compile ("inline function getValue (x) { return 0.5; }") == "");
    graph.set ("timer", "Interval", 10.0);
    graph.getNode ("timer").setNodeProperty ("Callback", "getValue");

    for (int i = 0; i < 2; ++i)
    {
        graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
        const auto sound = graph.render (512, 3);
        CHECK (sound.getSample (0, 439) == 0.0f);
        CHECK (sound.getSample (0, 440) == 0.5f);
    }
}

TEST_CASE ("Timer: what the script's function returns becomes the signal, also after the next compilation")
{
    TestGraph graph ({ "core.timer" });
    graph.set ("timer", "Interval", 0.0);
    graph.getNode ("timer").reset();    // the time that runs isn't shortened
    REQUIRE (graph.instance.compile ("namespace Steps { reg n = 0; inline function next (x) { n += 1; return x + n * 0.25; } }") == "");

    CHECK (processConstant (graph, 0.5f) == 0.0f);
    graph.getNode ("timer").setNodeProperty ("Callback", "Steps.next");
    CHECK (processConstant (graph, 0.5f) == 0.25f);
    CHECK (processConstant (graph, 0.5f) == 0.5f);

    REQUIRE (graph.instance.compile ("inline function other (x) { return 1; }") == "");
    CHECK (processConstant (graph, 0.5f) == 0.0f);
    graph.getNode ("timer").setNodeProperty ("Callback", "other");
    CHECK (processConstant (graph, 0.5f) == 1.0f);

    // The maker hears of an error, once for each compilation
    const auto getConsole = [&] { return graph.instance.getCodeHandler().getConsoleDocument().getAllContent(); };

    for (const auto numErrors : { 1, 2 })
    {
        REQUIRE (graph.instance.compile ("inline function other () { return 1; }") == "");
        processConstant (graph, 0.5f);
        processConstant (graph, 0.5f);
        CHECK (orva::test::waitUntil ([&] { return juce::StringArray::fromLines (getConsole().trimEnd()).size() >= numErrors; }));
        CHECK (getConsole() == juce::String::repeatedString ("Script:! other: Argument amount mismatch.\n", numErrors));
    }
}
