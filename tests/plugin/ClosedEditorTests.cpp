/*
 * Sends three notes to an instrument for which no editor is opened, and expects the knob that its
 * deferred note callback counts up to reach 3.
 */
#include <doctest/doctest.h>
#include "tests/plugin/TestInstrument.h"
#include "tests/support/Messages.h"

namespace orva::test
{

TEST_CASE ("with the editor closed, scripts that run beside the sound go on")
{
    const auto instrument = createTestInstrument (R"(
        Synth.deferCallbacks (true);
        const var count = Content.addKnob ("Count", 0, 0);
        count.setRange (0, 100, 1);)");

    auto* script = JavascriptMidiProcessor::findFrontModules (*instrument).front();
    script->getSnippet (1)->setText ("function onNoteOn() { count.setValue (count.getValue() + 1); }");
    script->compileScript();
    // Notes that came before the updater is suspended would not test the state with a closed
    // editor.
    REQUIRE (waitUntil ([&] { return instrument->getUIUpdater().isSuspended(); }));

    instrument->prepareToPlay (44100.0, 512);
    juce::AudioBuffer<float> audio (4, 512);
    juce::MidiBuffer midi;

    for (int i = 0; i < 3; ++i)
    {
        midi.addEvent (juce::MidiMessage::noteOn (1, 60 + i, 1.0f), 0);
        instrument->processBlock (audio, midi);
        midi.clear();
    }

    // The test waits here because a deferred callback may run after processBlock has returned.
    CHECK (waitUntil ([&] { return script->getAttribute (0) == 3.0f; }));
}

} // namespace orva::test
