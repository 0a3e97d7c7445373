#include "nodes/Nodes.h"
#include "nodes/compiled/JitNodes.h"
#include "nodes/compiled/SimpleJit.h"
#include "nodes/network/GraphActions.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/Messages.h"
#include "tests/support/RealtimeGuard.h"
#include "tests/support/player/RunLength.h"

using namespace scriptnode;
using scriptnode::test::TestGraph;

namespace
{

/** Each voice gives the number of its note times the parameter "Gain". */
const juce::String noteTimesGain = R"(
    struct Event { int a = 0; int b = 0; int c = 0; int d = 0; };
    float note = 0.0f;
    float gain = 1.0f;
    void handleEvent (Event& e) { note = (float)((e.a / 65536) % 256); }
    void setGain (double g) { gain = (float)g; }
)";

const juce::String inSamples = "float processSample (float x) { return note * gain; }";
const juce::String inFrames = "void processFrame (block b) { for (auto& s : b) { s = note * gain; } }";
const juce::String inChannels = "void processChannel (block b, int c) { for (auto& s : b) { s = note * gain; } }";

juce::ValueTree createProgram (const juce::String& path, const juce::String& code)
{
    auto tree = TestGraph::createTree ({ path });
    auto node = tree.getChild (0).getChildWithName (PropertyIds::Nodes).getChild (0);
    node.appendChild ({ PropertyIds::Properties, {}, { { PropertyIds::Property, { { PropertyIds::ID, "Code" }, { PropertyIds::Value, code } } } } }, nullptr);
    return tree;
}

juce::String getParameterNames (const TestGraph& graph)
{
    juce::StringArray names;

    for (const auto& parameter : graph.getNode ("jit").getParameters())
        names.add (parameter->getParameterId());

    CHECK (graph.getNode ("jit").getValueTree().getChildWithName (PropertyIds::Parameters).getNumChildren() == names.size());
    return names.joinIntoString (" ");
}

juce::String getError (const TestGraph& graph)
{
    return dynamic_cast<JitNodeBase&> (graph.getNode ("jit")).getInternalJitNode().getErrorMessage();
}

/** The value that a program gives, in all channels and from the first sample on. */
float render (TestGraph& graph, int voice = ScriptNetwork::allVoices, float input = 0.0f)
{
    TestGraph::Sound sound (2, 64);

    for (int c = 0; c < 2; ++c)
        juce::FloatVectorOperations::fill (sound.getWritePointer (c), input, 64);

    graph.process (sound, voice);
    const auto first = sound.getSample (0, 0);

    for (int c = 0; c < 2; ++c)
        for (int i = 0; i < 64; ++i)
            if (sound.getSample (c, i) != first)
                return std::numeric_limits<float>::quiet_NaN();

    return first;
}

} // namespace

TEST_CASE ("Programs: each voice has its own data, also after a restore, whichever function the program has")
{
    for (const auto& function : { inSamples, inFrames, inChannels })
        for (const auto* container : { "container.chain", "container.frame2_block" })
        {
            CAPTURE (function.toStdString());
            CAPTURE (container);

            auto tree = createProgram ("core.jit", noteTimesGain + function);
            tree.getChild (0).setProperty (PropertyIds::FactoryPath, container, nullptr);
            auto graph = std::make_unique<TestGraph> (tree, true);
            graph->set ("jit", "Gain", 0.5);

            for (int pass = 0; pass < 2; ++pass)
            {
                graph->network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
                graph->network->startVoice (200, { OrvaEvent::Type::NoteOn, 72, 100 });
                CHECK (render (*graph, 3) == 30.0f);
                CHECK (render (*graph, 200) == 36.0f);
                CHECK (render (*graph, 4) == 0.0f);

                graph = std::make_unique<TestGraph> (graph->network->copyTree(), true);
            }
        }
}

TEST_CASE ("Programs: the number of a note is that of the key that sounds")
{
    TestGraph graph (createProgram ("core.jit", noteTimesGain + inSamples), true);
    graph.set ("jit", "Gain", 1.0);

    OrvaEvent note (OrvaEvent::Type::NoteOn, 60, 100);
    note.setTransposeAmount (5);
    note.setCoarseDetune (-12);
    graph.network->startVoice (3, note);
    CHECK (render (graph, 3) == 53.0f);
}

TEST_CASE ("Programs: a new text takes over, with the values of its parameters; a wrong one changes nothing")
{
    TestGraph graph ({ "core.jit" });
    CHECK (render (graph, -1, 0.25f) == 0.25f);

    auto& node = graph.getNode ("jit");
    const auto setCode = [&] (const juce::String& text)    { node.setNodeProperty ("Code", text); };

    setCode ("float a = 9.0f; float b = 9.0f; void setA (double x) { a = (float)x; } void setB (double x) { b = (float)x; }"
             "float processSample (float x) { return a + b * 10.0f; }");
    CHECK (getParameterNames (graph) == "A B");
    CHECK (render (graph) == 0.0f);

    graph.set ("jit", "A", 0.5);
    graph.set ("jit", "B", 0.25);
    CHECK (render (graph) == 3.0f);
    const NodeParameter::Ptr a = node.getParameter ("A"), b = node.getParameter ("B");

    for (const auto* wrong : { "float processSample (float x) { return y; }", "float processSample (", "span<float, 200000000> s;" })
    {
        setCode (wrong);
        CHECK (getError (graph).isNotEmpty());
        CHECK (getParameterNames (graph) == "A B");
        CHECK (render (graph) == 3.0f);
    }

    // In another order, and one that is new
    setCode ("float a = 9.0f; float b = 9.0f; float c = 9.0f; void setC (double x) { c = (float)x; } void setB (double x) { b = (float)x; }"
             "void setA (double x) { a = (float)x; } float processSample (float x) { return a + b * 10.0f + c * 100.0f; }");
    CHECK (getError (graph) == "");
    CHECK (getParameterNames (graph) == "A B C");
    CHECK (node.getParameter ("A") == a);
    CHECK (render (graph) == 3.0f);
    graph.set ("jit", "A", 1.0);
    CHECK (render (graph) == 3.5f);

    // A is renamed. What still holds its old parameter does no harm, and when it comes back it has its value.
    setCode ("float a = 9.0f; void setNew (double x) { a = (float)x; } float processSample (float x) { return a; }");
    CHECK (getParameterNames (graph) == "New");
    a->setValueAndStoreAsync (0.125);
    CHECK (render (graph) == 0.0f);

    setCode ("float a = 9.0f; void setA (double x) { a = (float)x; } float processSample (float x) { return a; }");
    CHECK (getParameterNames (graph) == "A");
    CHECK (render (graph) == 1.0f);

    // So has what drives it
    {
        const NetworkEdit edit (graph.network->getLink());
        GraphActions::addMacroParameter (*graph.network->getRootNode()->asContainer(), "Macro");
    }

    const auto macro = graph.network->getRootNode()->getParameter ("Macro");
    REQUIRE (node.getParameter ("A")->addConnectionFrom ("graph.Macro").isObject());

    for (const juce::String name : { "New", "A" })
        setCode ("float a = 9.0f; void set" + name + " (double x) { a = (float)x; } float processSample (float x) { return a; }");

    macro->setValueAndStoreAsync (0.25);
    CHECK (render (graph) == 0.25f);

    juce::String many;

    for (int i = 0; i < 14; ++i)
        many << "void setP" << i << " (double x) {}";

    setCode (many + "void setP1 (float x) {}");
    CHECK (getParameterNames (graph) == "P0 P1 P2 P3 P4 P5 P6 P7 P8 P9 P10 P11 P12");
}

TEST_CASE ("Programs: a new text plays the notes that sound, and no others")
{
    for (const auto end : { OrvaEvent::Type::NoteOff, OrvaEvent::Type::AllNotesOff })
    {
        TestGraph graph (createProgram ("core.jit", noteTimesGain + inSamples), true);
        graph.set ("jit", "Gain", 1.0);
        graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
        graph.getNode ("jit").setNodeProperty ("Code", noteTimesGain + inFrames);
        CHECK (render (graph, 3) == 60.0f);

        graph.network->handleEvent ({ end, 60, 0 }, 3);
        graph.getNode ("jit").setNodeProperty ("Code", noteTimesGain + inChannels);

        // The voice of a note that was let go sounds on
        CHECK (render (graph, 3) == (end == OrvaEvent::Type::NoteOff ? 60.0f : 0.0f));
    }
}

TEST_CASE ("Programs: one that begins anew while a chord is held knows all of its keys, in their order")
{
    const juce::String counts = "struct Event { int a = 0; int b = 0; int c = 0; int d = 0; }; int held = 0; int last = 0;"
                                "void handleEvent (Event& e) { if (e.a % 256 == 1) { held += 1; last = (e.a / 65536) % 256; } if (e.a % 256 == 2) { held -= 1; } }"
                                "float processSample (float x) { return (float)(held * 1000 + last); }";

    for (const auto takesOver : { false, true })
    {
        TestGraph graph (createProgram ("core.jit", counts));
        const auto play = [&] (OrvaEvent::Type type, int number)    { graph.network->handleEvent ({ type, number, 100 }, ScriptNetwork::allVoices); };

        for (const auto number : { 60, 72, 67, 64 })
            play (OrvaEvent::Type::NoteOn, number);

        play (OrvaEvent::Type::NoteOff, 72);
        CHECK (render (graph) == 3064.0f);

        if (takesOver)
            graph.getNode ("jit").setNodeProperty ("Code", counts + " ");
        else
            graph.network->forgetInput();

        CHECK (render (graph) == 3064.0f);

        for (const auto number : { 60, 67, 64 })
            play (OrvaEvent::Type::NoteOff, number);

        CHECK (render (graph) == 64.0f);
    }
}

TEST_CASE ("Programs: what is connected to a parameter stays so when a text is loaded that was never right")
{
    auto tree = createProgram ("core.jit", "nonsense");
    tree.getChild (0).getChildWithName (PropertyIds::Nodes).getChild (0).appendChild (
        { PropertyIds::Parameters, {}, { { PropertyIds::Parameter, { { PropertyIds::ID, "Gain" }, { PropertyIds::Value, 0.5 } } } } }, nullptr);

    TestGraph graph (tree);
    CHECK (getParameterNames (graph) == "Gain");
    CHECK (render (graph, -1, 0.25f) == 0.25f);

    graph.getNode ("jit").setNodeProperty ("Code", "float g = 9.0f; void setGain (double x) { g = (float)x; } float processSample (float x) { return g; }");
    CHECK (render (graph) == 0.5f);
}

TEST_CASE ("Programs and formulas: a graph that is saved while a text is wrong sounds the same when it is loaded")
{
    registerNodes();
    auto graph = std::make_unique<TestGraph> (juce::StringArray { "core.jit", "core.simple_jit", "core.gain" });
    const auto getNode = [&] (const char* id) -> NodeBase& { return graph->getNode (id); };
    const auto setTexts = [&] (const juce::String& program, const juce::String& formula, const juce::String& connected)
    {
        const NetworkEdit edit (graph->network->getLink());
        getNode ("jit").setNodeProperty ("Code", program);
        getNode ("simple_jit").setNodeProperty ("Code", formula);
        auto tree = juce::ValueTree (graph->network->getRootNode()->getValueTree()).getChildWithName (PropertyIds::Parameters).getChild (0);
        tree.getChildWithName (PropertyIds::Connections).getChild (0).setProperty (PropertyIds::Expression, connected, nullptr);
    };

    {
        const NetworkEdit edit (graph->network->getLink());
        juce::ValueTree (graph->network->getRootNode()->getValueTree()).getChildWithName (PropertyIds::Parameters)
            .appendChild ({ PropertyIds::Parameter, { { PropertyIds::ID, "Level" } } }, nullptr);
    }

    REQUIRE (getNode ("gain").getParameter ("Gain")->addConnectionFrom (graph->network->getRootNode()->getNodeId() + ".Level").isObject());
    setTexts ("float a = 9.0f; void setA (double x) { a = (float)x; } float processSample (float x) { return x + a; }", "input * 2", "input * -12");
    graph->set ("jit", "A", 0.25);
    graph->network->getRootNode()->getParameter ("Level")->setValueAndStoreAsync (0.5);

    const auto getSound = [&]
    {
        for (int i = 0; i < 100; ++i)
            render (*graph, -1, 0.25f);     // until the gain has got there

        return render (*graph, -1, 0.25f);
    };

    const auto sound = getSound();
    CHECK (sound == doctest::Approx (1.0f * juce::Decibels::decibelsToGain (-6.0f)));

    for (int i = 0; i < 2; ++i)
    {
        setTexts ("float processSample (", "input *", "input *");
        CHECK (getSound() == sound);
        graph = std::make_unique<TestGraph> (graph->network->copyTree().createCopy());
        CHECK (getSound() == sound);
        CHECK (getError (*graph).isNotEmpty());
        CHECK (getParameterNames (*graph) == "A");
    }

    setTexts ("", "input", "");
    CHECK (! graph->network->copyTree().toXmlString().contains (PropertyIds::PlayedText));
}

TEST_CASE ("Programs: one that has become infinite begins anew")
{
    TestGraph graph (createProgram ("core.jit", "float sum = 0.0f; float gain = 1.0f; void setGain (double g) { gain = (float)g; }"
                                                "float processSample (float x) { sum += x; return sum * gain; }"));
    graph.set ("jit", "Gain", 0.5);
    TestGraph::Sound sound (2, 1);
    sound.clear();
    sound.setSample (0, 0, std::numeric_limits<float>::infinity());
    graph.process (sound);
    CHECK (render (graph) == 0.0f);
}

TEST_CASE ("Programs: one whose loops never seem to end doesn't take the host with it")
{
    TestGraph graph (createProgram ("core.jit", noteTimesGain + inSamples));
    auto& node = graph.getNode ("jit");

    for (const auto* const loops : { "float processSample (float x) { for (auto& a : d) { for (auto& b : d) { x += b; } } return x; }",
                                     "void fill() { for (auto& a : d) { a = 1.0f; } } void reset() { for (auto& a : d) { for (auto& b : d) { fill(); } } }" })
    {
        node.setNodeProperty ("Code", "span<float, 10000> d; " + juce::String (loops));
        CHECK (getError (graph) == "The loops take too long");
        render (graph);
    }

    // How long a loop takes may depend on the length of a view, which may be set later. Copies take their time as well.
    for (const auto* const code : { "dyn<float> d; float processSample (float x) { for (auto& a : d) { for (auto& b : d) { x += b; } } return x; } span<float, 10000> s; void reset() { d = s; }",
                                    "struct S { span<float, 1000000> s; }; S a; S b; span<int, 10> n; float processSample (float x) { for (auto& i : n) { a = b; } return x; }" })
    {
        node.setNodeProperty ("Code", code);
        CHECK (getError (graph) == "The loops take too long");
    }

    node.setNodeProperty ("Code", "span<float, 10000> s; span<int, 2> n; dyn<int> d = n; float processSample (float x) { for (auto& a : d) { for (auto& b : d) { x += 1.0f; } } return x; }");
    CHECK (getError (graph) == "");
    CHECK (render (graph) == 4.0f);

    // Three loops over a block are quick for a few samples, and take minutes for thousands. Hosts change their blocks at any time.
    const juce::String threeLoops = "void inner (block b) { for (auto& s : b) { s += 0.5f; } } void processChannel (block b, int c) { for (auto& s : b) { for (auto& t : b) { inner (b); } } }";

    TestGraph blocks (createProgram ("core.jit", ""), false, 2, 8192);
    blocks.getNode ("jit").setNodeProperty ("Code", threeLoops);

    for (const int blockSize : { 8192, 64, 8192, 64 })
    {
        CAPTURE (blockSize);
        blocks.network->prepareToPlay (TestGraph::sampleRate, blockSize);
        CHECK (getError (blocks) == (blockSize == 64 ? "" : "The loops take too long"));
        CHECK ((blocks.render (blockSize).getMagnitude (0, 64) > 0.0f) == (blockSize == 64));
        blocks.network->forgetInput();
    }

    // 64 partials in a table for each voice start in less than a second.
    TestGraph voices (createProgram ("core.jit", "span<float, 2048> wave; span<int, 64> partials; void prepare (double rate, int size, int channels) { double n = 0.0; for (auto& p : partials)"
                                                 " { n += 1.0; double phase = 0.0; for (auto& s : wave) { s += (float)(Math.sin (phase * n) / n); phase += 0.00306796; } } }"
                                                 " float processSample (float x) { return wave[512]; }"), true);
    CHECK (getError (voices) == "");
}

TEST_CASE ("Programs: one may keep a view of its last event")
{
    TestGraph graph (createProgram ("core.jit", "struct Event { span<int, 1> words; }; dyn<int> last; void handleEvent (Event& e) { last = e.words; }"
                                                "float processSample (float x) { for (auto& w : last) { x += (float)((w / 65536) % 256); } return x; }"), true);
    graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
    graph.network->startVoice (4, { OrvaEvent::Type::NoteOn, 72, 100 });
    CHECK (render (graph, 3) == 60.0f);
    CHECK (render (graph, 4) == 72.0f);
}

TEST_CASE ("Formulas: each sample becomes what they say; a wrong one changes nothing")
{
    TestGraph graph ({ "core.simple_jit" });
    auto& node = graph.getNode ("simple_jit");
    CHECK (render (graph, -1, 0.5f) == 0.5f);
    node.setNodeProperty ("Code", "input * 0.5 + 1.0");
    CHECK (render (graph, -1, 0.5f) == 1.25f);
    node.setNodeProperty ("Code", "inputs");
    CHECK (render (graph, -1, 0.5f) == 1.25f);
    CHECK (static_cast<core::simple_jit&> (static_cast<WrapperNode&> (node).getAlgorithm()).getErrorMessage() == "Line 1: inputs can't be resolved");
}

TEST_CASE ("Programs that see one sample at a time remember something for each channel")
{
    const juce::String counts = "float n = 0.0f; float step = 0.0f; void setStep (double s) { step = (float)s; } float processSample (float x) { n += step; return n + x; }";

    for (const auto* container : { "container.chain", "container.frame2_block" })
    {
        CAPTURE (container);
        auto tree = createProgram ("core.jit", counts);
        tree.getChild (0).setProperty (PropertyIds::FactoryPath, container, nullptr);
        TestGraph graph (tree);
        graph.set ("jit", "Step", 1.0);

        for (int block = 0; block < 2; ++block)
        {
            const auto sound = graph.render (64);
            CHECK (sound.getSample (0, 63) == 64.0f * static_cast<float> (block + 1));
            CHECK (sound.getSample (1, 63) == sound.getSample (0, 63));
        }
    }
}

TEST_CASE ("Programs: a sample that is no number doesn't end the note")
{
    TestGraph graph (createProgram ("core.jit", noteTimesGain + "float processSample (float x) { note += x; return note * gain; }"), true);
    graph.set ("jit", "Gain", 0.5);
    graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
    CHECK (render (graph, 3) == 30.0f);
    render (graph, 3, std::numeric_limits<float>::infinity());
    CHECK (render (graph, 3) == 30.0f);
}

TEST_CASE ("Programs: one that comes back, or gets another rate, has forgotten what it heard and plays its note on")
{
    const juce::String sums = "float sum = 0.0f;" + noteTimesGain + "float processSample (float x) { sum += x; return sum + note * gain; }";

    for (const auto isPolyphonic : { false, true })
        for (const juce::String reset : { "", "void reset() { gain = 0.0f; }", "void reset() { note = 0.0f; }" })
            for (int change = 0; change < 4; ++change)
            {
                CAPTURE (isPolyphonic);
                CAPTURE (reset.toStdString());
                CAPTURE (change);
                TestGraph graph (createProgram ("core.jit", sums + reset), isPolyphonic);
                const auto voice = isPolyphonic ? 3 : ScriptNetwork::allVoices;
                graph.set ("jit", "Gain", 0.5);
                graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, 60, 100 });
                graph.set ("jit", "Gain", 0.25);
                render (graph, voice, 1.0f);

                if (change == 0)
                {
                    for (const auto isOff : { true, false })
                    {
                        const NetworkEdit edit (graph.network->getLink());
                        juce::ValueTree (graph.getNode ("jit").getValueTree()).setProperty (PropertyIds::BypassRampTimeMs, 0.0, nullptr).setProperty (PropertyIds::Bypassed, isOff, nullptr);
                        render (graph, voice);
                    }
                }
                else if (change == 1)
                {
                    graph.network->forgetInput();
                }
                else if (change == 2)
                {
                    graph.network->prepareToPlay (96000.0, 64);
                }
                else
                {
                    graph.network->reset();     // which ends the note
                }

                CHECK (render (graph, voice) == (change == 3 ? 0.0f : 15.0f));
            }
}

TEST_CASE ("Programs: a voice that has played before a reset knows where the controllers are when it starts again")
{
    TestGraph graph (createProgram ("core.jit", "struct Event { int a = 0; int b = 0; int c = 0; int d = 0; }; float level = 0.0f;"
                                                "void handleEvent (Event& e) { level = e.a % 256 == 3 ? (float)(e.a / 16777216) : level; }"
                                                "float processSample (float x) { return level; }"), true);
    graph.network->handleEvent ({ OrvaEvent::Type::Controller, 11, 64 }, ScriptNetwork::allVoices);

    for (int i = 0; i < 2; ++i)
    {
        graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
        CHECK (render (graph, 3) == 64.0f);
        graph.network->reset();
    }
}

TEST_CASE ("Programs whose start takes long for all voices together are refused")
{
    const juce::String code = "span<float, 1000> d; void prepare (double a, int b, int c) { for (auto& x : d) { for (auto& y : d) { for (auto& z : d) { z = 1.0f; } } } }"
                              "float processSample (float x) { return x; }";
    TestGraph graph ({ "core.jit" }, true);
    graph.getNode ("jit").setNodeProperty ("Code", code.replace ("1000", "40"));
    CHECK (getError (graph) == "");
    graph.getNode ("jit").setNodeProperty ("Code", code.replace ("1000", "300"));
    CHECK (getError (graph) == "The loops take too long");
}

TEST_CASE ("Programs are edited at random while their notes sound")
{
    constexpr auto numVoices = 6;
    TestGraph graph (createProgram ("core.jit", noteTimesGain + inSamples), true, 2, 64);
    graph.set ("jit", "Gain", 0.5);

    for (int voice = 0; voice < numVoices; ++voice)
        graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, static_cast<uint8_t> (60 + voice), 100 });

    std::atomic<bool> isDone { false };
    std::atomic<int> numWrong { 0 }, numBlocks { 0 };

    std::thread audio ([&]
    {
        for (; ! isDone; ++numBlocks)
        {
            const KillStateHandler::ScopedAudioThread audioThread (graph.instance.getKillStateHandler());
            const auto voice = numBlocks % numVoices;
            TestGraph::Sound sound (2, 64);
            sound.clear();

            {
                // This lock may make it wait, and nothing else
                const NetworkLock::ScopedLockType lock (graph.network->getLink().networkLock);
                const orva::test::RealtimeGuard guard ("a block of a program");
                graph.process (sound, voice);
            }

            for (int i = 0; i < 64; ++i)
                numWrong += sound.getSample (0, i) != (60.0f + static_cast<float> (voice)) * 0.5f || sound.getSample (1, i) != sound.getSample (0, i);

            if (numBlocks % 4 == 0)
                juce::Thread::sleep (1);
        }
    });

    juce::Random random (orva::test::randomTestSeed());
    const auto end = juce::Time::getMillisecondCounterHiRes() + orva::test::randomTestSeconds() * 1000.0;
    auto& node = graph.getNode ("jit");
    auto numEdits = 0;
    auto longest = 0.0;

    for (; juce::Time::getMillisecondCounterHiRes() < end; ++numEdits)
    {
        const juce::String functions[] { inSamples, inFrames, inChannels, "float processSample (float x) { return gain * ; }" };
        juce::String text;

        for (int i = random.nextInt (4); --i >= 0;)
            text << "void setP" << random.nextInt (20) << " (double x) {}";

        const auto start = juce::Time::getMillisecondCounterHiRes();
        node.setNodeProperty ("Code", text + noteTimesGain + functions[random.nextInt (4)]);
        longest = std::max (longest, juce::Time::getMillisecondCounterHiRes() - start);

        if (numEdits % 8 == 0)
            orva::test::pumpMessages (1);
    }

    isDone = true;
    audio.join();
    CHECK (numWrong == 0);
    CHECK (numBlocks > 50);
    CHECK (numEdits > 20);
    MESSAGE (numEdits << " texts, " << numBlocks.load() << " blocks, the longest change took " << longest << " ms");
}
