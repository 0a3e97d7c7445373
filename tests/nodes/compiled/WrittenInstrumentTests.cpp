#include "nodes/Nodes.h"
#include "nodes/network/DspNetwork.h"
#include "scripting/processors/NetworkHolder.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/AddModule.h"
#include "tests/support/RandomTest.h"

using namespace orva;
using namespace orva::test;

namespace
{

/** A synthesiser whose voices pass a program and a formula, which make them much softer. */
const juce::String synthScript = R"(
    const var graph = Engine.createDspNetwork ("graph");

    for (path in ["core.oscillator", "core.jit", "core.simple_jit", "core.ramp_envelope", "core.mono2stereo"])
        graph.create (path, path.split (".")[1]).setParent (graph, -1);
)";

const char* const programs[]
{
    "float g = 1.0f; void setGain (double x) { g = (float)x; } float processSample (float x) { return x * g; }",
    "float g = 1.0f; void setGain (double x) { g = (float)x; } void setOther (double x) {} void processFrame (block b) { for (auto& s : b) { s *= g; } }",
    "void setOther (double x) {} float g = 1.0f; void setGain (double x) { g = (float)x; } void processChannel (block b, int c) { for (auto& s : b) { s = g * s; } }",
    "float g = 1.0f; void setGain (double x) { g = (float)x; } float processSample (float x) { return x * ; }"
};

const char* const formulas[] { "input / 4", "input * 0.25", "0.5 * input * 0.5", "input * 0.25 +", "inputs" };

struct WrittenInstrument : PlayedInstrument
{
    WrittenInstrument()
    {
        scriptnode::registerNodes();
        auto& root = static_cast<Chain&> (instance.root);
        synth = &addModule (root, "ScriptSynth", "Written");

        auto& script = dynamic_cast<JavascriptProcessor&> (*synth);
        ScriptInstance::setScript (script, synthScript);
        script.compileScript();
        write ("jit", programs[0]);
        write ("simple_jit", formulas[0]);

        const auto gain = getNode ("jit")->getParameter ("Gain");
        REQUIRE (gain != nullptr);
        gain->setValueAndStoreAsync (0.25);
        getNode ("ramp_envelope")->getParameter ("Ramp Time")->setValueAndStoreAsync (50.0);      // no note clicks by itself
    }

    scriptnode::NodeBase::Ptr getNode (const juce::String& id) const
    {
        const auto network = dynamic_cast<NetworkHolder&> (*synth).getActiveNetwork();
        return dynamic_cast<scriptnode::DspNetwork&> (*network).getNodeWithId (id);
    }

    void write (const juce::String& id, const char* text) const     { getNode (id)->setNodeProperty ("Code", text); }

    int numOutputs() const override                                  { return 2; }
    void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
    void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

    ScriptInstance instance;
    Processor* synth;
};

} // namespace

TEST_CASE ("Programs and formulas of an instrument are written at random while it plays, and nobody hears it")
{
    WrittenInstrument instrument;

    const auto choose = [] (juce::Random& random, const auto& texts) { return texts[random.nextInt (static_cast<int> (std::size (texts)))]; };

    // The second time as it was saved, maybe with a wrong text
    for (int i = 0; i < 2; ++i)
    {
        playAtRandom (instrument, {
            { "write a program", [&] (juce::Random& random) { instrument.write ("jit", choose (random, programs)); } },
            { "write a formula", [&] (juce::Random& random) { instrument.write ("simple_jit", choose (random, formulas)); } } },
            { .changingBlockSizes = true });

        CHECK (instrument.getNode ("jit")->getParameter ("Gain")->getValue() == 0.25);
        instrument.synth->restoreFromValueTree (instrument.synth->exportAsValueTree());
    }
}
