/*
 * Times a scripted MIDI module in two uses: callbacks for notes within a rendered block, and
 * compiling an interface with many knobs again. Both put a JavascriptMidiProcessor into the root's
 * MIDI chain, set its snippets by index and compile it once before the timed loop. The first has a
 * limit for its CPU time, while the second compares 3000 knobs with 300.
 */
#include "benchmarks/support/Limits.h"
#include "core/midi/MidiProcessorChain.h"
#include "scripting/Scripting.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;
using namespace orva::bench;

namespace
{

/** Sixteen notes within a block, each with a callback that plays and stops a note of its own. */
void noteCallbacks (benchmark::State& state)
{
    constexpr int numNotes = 16, blockSize = 512;

    test::HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 16));
    auto module = std::make_unique<JavascriptMidiProcessor> (&instance, "Script");
    auto& script = *module;
    root.getMidiProcessorChain().getHandler()->add (std::move (module), nullptr);
    instance.prepareForPlayback (48000.0, blockSize);

    script.getSnippet (0)->setText ("const var ids = Engine.createMidiList(); reg last = 0;");
    // The keys 40 to 55 are all below 120, so each plays a note 7 keys higher. Its event id is
    // stored under the original key, where onNoteOff looks it up to stop that note.
    script.getSnippet (1)->setText ("function onNoteOn() { local n = Message.getNoteNumber(); last = Math.max (1, Message.getVelocity() / 2);"
                                    " if (n < 120) { ids.setValue (n, Synth.playNote (n + 7, last)); Synth.addVolumeFade (ids.getValue (n), 50, -6); } }");
    script.getSnippet (2)->setText ("function onNoteOff() { Synth.noteOffByEventId (ids.getValue (Message.getNoteNumber())); }");
    script.compileScript();

    juce::AudioBuffer<float> audio (2, blockSize);
    juce::MidiBuffer notes, midi;

    for (int i = 0; i < numNotes; ++i)
    {
        notes.addEvent (juce::MidiMessage::noteOn (1, 40 + i, 0.5f), 8 * i);
        // The last note starts at 120 and ends at 320, so every pair fits into one block of 512.
        notes.addEvent (juce::MidiMessage::noteOff (1, 40 + i), 8 * i + 200);
    }

    for (auto _ : state)
    {
        // Rendering empties the buffer, so each iteration needs a fresh copy of the notes.
        midi = notes;
        instance.renderBlock (audio, midi);
    }

    state.counters["callbacks"] = 2 * numNotes;
    // 32 callbacks at 5 microseconds each allow 160 microseconds.
    atMost (state, cpuTime, 2 * numNotes * 5e-6);
}

BENCHMARK (noteCallbacks);

/** An interface with many knobs is compiled for the second time. */
void declareControls (benchmark::State& state)
{
    [[maybe_unused]] static const auto registered = (registerScripting(), true);
    test::HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 16));
    auto module = std::make_unique<JavascriptMidiProcessor> (&instance, "Script");
    auto& script = *module;
    root.getMidiProcessorChain().getHandler()->add (std::move (module), nullptr);

    script.getSnippet (0)->setText ("var i; for (i = 0; i < " + juce::String (state.range (0)) + "; i++) Content.addKnob (\"Knob\" + i, 0, 0).set (\"max\", 10);");
    // The first compilation creates the knobs outside the timed loop.
    script.compileScript();

    for (auto _ : state)
        script.compileScript();

    if (script.getScriptingContent()->getNumComponents() != state.range (0))
        state.SkipWithError (script.getLastResult().getErrorMessage().toRawUTF8());
}

BENCHMARK (declareControls)->Arg (300)->Arg (3000)->Unit (benchmark::kMillisecond);
const Comparison controls ("declareControls/3000", "declareControls/300", 20.0);

} // namespace
