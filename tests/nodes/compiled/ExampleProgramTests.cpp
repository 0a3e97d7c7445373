#include "snex/runtime/CallbackCollection.h"
#include "snex/runtime/Compiler.h"
#include "snex/runtime/GlobalScope.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/TestHome.h"

using namespace scriptnode;
using scriptnode::test::TestGraph;

static juce::String readProgram (const juce::String& name)
{
    const auto text = orva::test::testFile ("nodes/compiled/programs/" + name + ".h").loadFileAsString();
    snex::jit::GlobalScope scope;
    scope.addOptimizationPass ("ConstantFolding");
    std::vector<snex::jit::CompilerWarning> warnings;
    const snex::jit::JitObject program (snex::jit::Compiler (scope).compileToFunctionClass (text, warnings));
    CHECK (warnings.empty());
    CHECK (snex::CallbackCollection::findUncalledFunctions (program, text).empty());

    // The page shows its readers nothing else.
    if (const auto page = orva::test::testFile ("../INSTRUMENTS.md").loadFileAsString(); page.contains ("```cpp"))
        CHECK (page.contains ("```cpp\n" + text + "```"));

    return text;
}

TEST_CASE ("Programs: the synthesiser of INSTRUMENTS.md plays notes")
{
    TestGraph graph ({ "core.jit" }, true);
    graph.getNode ("jit").setNodeProperty ("Code", readProgram ("synthesiser"));
    graph.set ("jit", "Softness", 1.0);
    graph.network->startVoice (3, { orva::OrvaEvent::Type::NoteOn, 69, 127 });
    graph.render (4410, 3);

    const auto sound = graph.render (44100, 3);
    int numCycles = 0;

    for (int i = 1; i < sound.getNumSamples(); ++i)
        numCycles += sound.getSample (1, i - 1) < 0.0f && sound.getSample (1, i) >= 0.0f ? 1 : 0;

    CHECK (std::abs (numCycles - 440) <= 1);
    CHECK (sound.getMagnitude (0, 44100) == doctest::Approx (1.0f).epsilon (0.01));
    CHECK (graph.render (512, 4).getMagnitude (0, 512) == 0.0f);

    graph.network->handleEvent ({ orva::OrvaEvent::Type::NoteOff, 69, 0 }, 3);
    graph.render (44100, 3);
    CHECK (graph.render (512, 3).getMagnitude (0, 512) < 0.001f);
}

TEST_CASE ("Programs: the effect of INSTRUMENTS.md repeats what it hears")
{
    TestGraph graph ({ "core.jit" });
    graph.getNode ("jit").setNodeProperty ("Code", readProgram ("effect"));
    graph.set ("jit", "Seconds", 0.1);
    graph.set ("jit", "Feedback", 0.5);

    TestGraph::Sound sound (2, 14000);
    sound.clear();
    sound.setSample (1, 0, 1.0f);
    graph.process (sound);

    CHECK (sound.getSample (1, 0) == 1.0f);
    CHECK (sound.getSample (1, 4410) == 1.0f);
    CHECK (sound.getSample (1, 8820) == 0.5f);
    CHECK (sound.getSample (1, 13230) == 0.25f);
    CHECK (sound.getMagnitude (0, 0, 14000) == 0.0f);
}
