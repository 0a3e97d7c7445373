#include "nodes/Nodes.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/AddModule.h"
#include "tests/support/RandomTest.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** The scripts for one kind of script module: one that does all by itself, one with a graph, a wrong and an empty one. */
    struct ModuleScripts
    {
        const char* type;
        int place;          // the chain of the synthesiser, or 0 beside it
        std::vector<juce::String> scripts;
    };

    juce::String getGraph (const char* paths)
    {
        return "const var graph = Engine.createDspNetwork ('graph' + Math.randInt (0, 3)); const var knob = Content.addKnob ('Knob', 0, 0);"
               "for (path in [" + juce::String (paths) + "]) { graph.create (path, path.split ('.')[1]).setParent (graph, -1); }";
    }

    const ModuleScripts moduleScripts[]
    {
        { "ScriptFX",                   3, { "const var m = Libraries.load ('core').createModule ('stereo'); function prepareToPlay(sampleRate, blockSize) { m.prepareToPlay (sampleRate, blockSize); }"
                                          "function processBlock(channels) { m >> channels; }", getGraph ("'core.gain', 'fx.reverb'"), "broken (;", "" } },
        { "PolyScriptFX",               3, { getGraph ("'core.gain'"), getGraph ("'fx.haas'"), "" } },
        { "ScriptVoiceStartModulator",  1, { "var n = 0; function onVoiceStart(voiceIndex) { n++; return Message.getVelocity() / 127; } function onVoiceStop(voiceIndex) { n--; }", "nonsense();", "" } },
        { "ScriptTimeVariantModulator", 1, { "reg x = 0; function processBlock(buffer) { x = x > 1 ? 0.5 : 1.0 + 0.0001; 1 >> buffer; } function onNoteOn() { x = 0; }", getGraph ("'core.ramp'"), "" } },
        { "ScriptEnvelopeModulator",    1, { getGraph ("'core.ramp', 'core.ramp_envelope'"), "" } },
        { "ScriptSynth",                0, { getGraph ("'core.oscillator', 'core.ramp_envelope', 'core.mono2stereo'"), getGraph ("'core.oscillator'"), "" } }
    };

    struct ScriptedInstrument : PlayedInstrument
    {
        ScriptedInstrument()
        {
            scriptnode::registerNodes();
            auto& sine = addModule (instance.root, "SineSynth", "Sine");

            for (auto& scripts : moduleScripts)
            {
                auto& chain = scripts.place == 0 ? static_cast<Chain&> (instance.root) : dynamic_cast<Chain&> (*sine.getChildProcessor (scripts.place));
                modules.push_back (&addModule (chain, scripts.type, scripts.type));
            }
        }

        int numOutputs() const override                                  { return 2; }
        void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

        ScriptInstance instance;
        std::vector<Processor*> modules;
    };
}

TEST_CASE ("Script modules are compiled at random while they sound")
{
    ScriptedInstrument instrument;

    RandomPlayer::Settings settings;
    settings.mayClick = true;

    const auto choose = [&] (juce::Random& random) { return random.nextInt (static_cast<int> (instrument.modules.size())); };

    playAtRandom (instrument, {
        { "compile another script", [&] (juce::Random& random)
          {
              const auto index = static_cast<size_t> (choose (random));
              const auto& scripts = moduleScripts[index].scripts;
              auto& module = dynamic_cast<JavascriptProcessor&> (*instrument.modules[index]);
              ScriptInstance::setScript (module, scripts[static_cast<size_t> (random.nextInt (static_cast<int> (scripts.size())))]);
              module.compileScript();
          } },
        { "move a parameter", [&] (juce::Random& random)
          {
              auto& module = *instrument.modules[static_cast<size_t> (choose (random))];
              const auto first = module.getType() == juce::Identifier ("ScriptSynth") ? 4 : 0;
              module.setAttribute (first + random.nextInt (2), random.nextFloat(), juce::sendNotification);
          } },
        { "bypass", [&] (juce::Random& random)
          {
              instrument.modules[static_cast<size_t> (choose (random))]->setBypassed (random.nextBool(), juce::sendNotification);
          } },
        { "save and load", [&] (juce::Random& random)
          {
              auto& module = *instrument.modules[static_cast<size_t> (choose (random))];
              module.restoreFromValueTree (module.exportAsValueTree());
          } } }, settings);
}
