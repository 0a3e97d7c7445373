// Interfaces with hundreds and thousands of knobs: whatever is done with all of them takes as many times longer as there are more.

#include "benchmarks/support/OpenWindow.h"
#include "core/midi/MidiProcessorChain.h"
#include "scripting/content/Content.h"
#include "tests/plugin/TestInstrument.h"

namespace orva::bench
{

namespace
{
/** Knobs on pages with ten each, all of which the host knows. */
struct ManyKnobs
{
    explicit ManyKnobs (int numKnobs)
        : processor (test::createTestInstrument (juce::String (script).replace ("$", juce::String (numKnobs / 10)))),
          module (*JavascriptMidiProcessor::findFrontModules (*processor).front())
    {
        processor->prepareToPlay (48000.0, 512);
    }

    void evaluate (const char* expression)
    {
        const LockHelpers::SafeLock lock (processor.get(), LockHelpers::Type::ScriptLock);
        module.getScriptEngine()->evaluate (expression);
    }

    void renderBlock()
    {
        midi.clear();
        processor->processBlock (audio, midi);
    }

    static constexpr auto script = R"(
        const var knobs = [];
        reg last = 0;
        inline function moved (knob, value) { last = value; }

        for (page = 0; page < $; page++)
        {
            Content.addPanel ("Page" + page, 0, 0);

            for (i = 0; i < 10; i++)
            {
                var knob = Content.addKnob ("Knob" + page + "." + i, i * 50, 0);
                Content.setPropertiesFromJSON (knob.get ("id"), { "parentComponent": "Page" + page, "isPluginParameter": true, "max": 10 });
                knob.setControlCallback (moved);
                knobs.push (knob);
            }
        }

        inline function findAll() { for (knob in knobs) Content.getComponent (knob.get ("id")).getGlobalPositionX(); }
        )";

    const std::unique_ptr<FrontendProcessor> processor;
    JavascriptMidiProcessor& module;
    juce::AudioBuffer<float> audio { 4, 512 };
    juce::MidiBuffer midi;
};

struct Action
{
    const char* name;
    void (*run) (ManyKnobs&);
};

void moveAll (ManyKnobs& f)
{
    static float value = 0.0f;
    value = value < 0.5f ? 0.7f : 0.3f;

    for (auto* parameter : f.processor->getParameters())
        parameter->setValue (value);
}

constexpr Action actions[] =
{
    { "start",      [] (ManyKnobs& f) { ManyKnobs another (f.module.getScriptingContent()->getNumComponents() / 11 * 10); } },
    { "compile",    [] (ManyKnobs& f) { f.module.compileScript(); } },
    { "find",       [] (ManyKnobs& f) { f.evaluate ("findAll()"); } },
    { "search",     [] (ManyKnobs& f) { f.evaluate ("Content.getAllComponents ('Knob1.*')"); } },
    { "save",       [] (ManyKnobs& f) { juce::MemoryBlock state; f.processor->getStateInformation (state); } },
    { "restore",    [] (ManyKnobs& f)
                    {
                        juce::MemoryBlock state;
                        f.processor->getStateInformation (state);
                        f.processor->setStateInformation (state.getData(), (int) state.getSize());
                    } },
    { "automate",   [] (ManyKnobs& f) { moveAll (f); f.renderBlock(); } },
    { "open",       [] (ManyKnobs& f) { const std::unique_ptr<juce::AudioProcessorEditor> editor (f.processor->createEditor()); } }
};

void withManyKnobs (benchmark::State& state, const Action& action)
{
    ManyKnobs f ((int) state.range (0));

    for (auto _ : state)
        action.run (f);

    if (f.processor->getParameters().size() != state.range (0))
        state.SkipWithError (f.module.getLastResult().getErrorMessage().toRawUTF8());
}

const bool registered = []
{
    for (auto& action : actions)
    {
        const auto name = "many knobs, " + std::string (action.name);
        benchmark::RegisterBenchmark (name.c_str(), withManyKnobs, action)->Arg (300)->Arg (3000)->Unit (benchmark::kMillisecond);
        Comparison { name + "/3000", name + "/300", 30.0 };       // room for what the caches hold of the few
    }

    return true;
}();
}

} // namespace orva::bench
