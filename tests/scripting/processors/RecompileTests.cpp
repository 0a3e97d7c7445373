#include "tests/scripting/ScriptInstance.h"
#include "tests/support/RandomTest.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** Scripts that add notes of their own, run timers, share functions, turn modules from controls, or are wrong. */
    const char* const scripts[] =
    {
        "const var knob = Content.addKnob ('Knob', 0, 0); inline function turn (component, value) { Synth.setAttribute (0, 0.2 + 0.2 * value); } knob.setControlCallback (turn);"
        "const var ids = Engine.createMidiList();"
        "function onNoteOn() { ids.setValue (Message.getNoteNumber(), Synth.playNote (Message.getNoteNumber() + 7, 40)); }"
        "function onNoteOff() { Synth.noteOffByEventId (ids.getValue (Message.getNoteNumber())); }",

        "global shift = function (x) { return (x + 12) % 128; }; var sum = 0; Synth.startTimer (0.004);"
        "const var button = Content.addButton ('Button', 0, 50);"
        "function onNoteOn() { Message.setTransposeAmount (12); }"
        "function onNoteOff() { Message.setTransposeAmount (12); }"
        "function onTimer() { sum += 1; }"
        "function onControl(number, value) { sum = value; for (i = 0; i < 1000; i++) { sum += i; } }",

        "reg last = 0; const var values = []; values.reserve (128); Synth.startTimer (0.01);"
        "function onNoteOn() { last = shift (Message.getNoteNumber()); values.push (last); }"
        "function onController() { values.clear(); }"
        "function onTimer() { last = Globals.shift (last); }",

        "var n = 0; const var timer = Engine.createTimerObject(); timer.setTimerCallback (function() { n++; }); timer.startTimer (11); Globals.timer = timer;"
        "const var wobble = Synth.addModulator (1, 'LFO', 'Wobble'); wobble.setIntensity (0.3);"
        "function onNoteOn() { wobble.setAttribute (wobble.Frequency, Message.getVelocity() / 10); }"
        "function onControl(number, value) { Synth.removeModulator (wobble); }",

        "const var broken = ; function onNoteOn() {}",
        "Synth.deferCallbacks (true); var n = 0; function onNoteOn() { n = Message.getVelocity(); }"
    };

    struct ScriptedInstrument : PlayedInstrument
    {
        ScriptedInstrument() : second (instance.add (std::make_unique<JavascriptMidiProcessor> (&instance, "Second")))
        {
            auto& chain = *instance.root.getHandler();
            chain.add (instance.root.getFactoryType()->createProcessorByType ("SineSynth", "Sine"), nullptr);
        }

        int numOutputs() const override                                  { return 2; }
        void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

        JavascriptMidiProcessor& choose (juce::Random& random)           { return random.nextBool() ? instance.script : second; }

        ScriptInstance instance;
        JavascriptMidiProcessor& second;
    };
}

TEST_CASE ("Scripts are compiled at random while notes are played")
{
    ScriptedInstrument instrument;

    playAtRandom (instrument, {
        { "compile another script", [&] (juce::Random& random)
          {
              ScriptInstance::setScript (instrument.choose (random), scripts[random.nextInt (static_cast<int> (std::size (scripts)))]);
              instrument.choose (random).compileScript();
          } },
        { "move a control", [&] (juce::Random& random)
          {
              instrument.choose (random).setAttribute (random.nextInt (2), random.nextFloat(), juce::sendNotification);
          } },
        { "save and load a script", [&] (juce::Random& random)
          {
              auto& script = instrument.choose (random);
              script.restoreFromValueTree (script.exportAsValueTree());
          } } });
}
