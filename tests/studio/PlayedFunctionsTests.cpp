#include <doctest/doctest.h>

#include "core/synth/ModulatorSynthChain.h"
#include "core/threads/LockHelpers.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/scripting/engine/ScriptFixture.h"
#include "tests/support/Audio.h"
#include "tests/support/TestHome.h"
#include "tools/packer/Packer.h"
#include "tools/resources/InstrumentFiles.h"
#include "tools/script/OpenedInstrument.h"

using namespace orva;
using namespace orva::test;

namespace
{

/** When the code of a row runs: at the instrument's start, for the key C3, which is held, for the pitch wheel, which goes all the way up, or
    meanwhile, as that of a button does. */
enum When { atStart, forNote, forWheel, whilePlaying };

struct Row
{
    When when;
    const char* code;
    const char* effect;             // what is heard, in comparison with the plain note, or what the code leaves in "r"
    const char* inPlugin = effect;  // where the samples are packed
};

constexpr Row rows[]
{
    { atStart,      "", "262 Hz" },

    // Events
    { forNote,      "Message.setNoteNumber (72);", "523 Hz" },
    { forNote,      "Message.setTransposeAmount (12);", "523 Hz" },
    { forNote,      "Message.setCoarseDetune (12);", "523 Hz" },
    { forNote,      "Message.setFineDetune (100);", "277 Hz" },
    { forNote,      "Message.setGain (-12);", "262 Hz -12 dB" },
    { forNote,      "Message.ignoreEvent (true);", "silence" },
    { forNote,      "Message.delayEvent (44100);", "silence" },
    { forWheel,     "r = [Message.getControllerNumber(), Message.getControllerValue()];", "[128 16383]" },
    { forWheel,     "", "523 Hz" },
    { forWheel,     "Message.setControllerValue (8192);", "262 Hz" },
    { forWheel,     "Message.store (holder); Message.ignoreEvent (true); holder.setControllerValue (12288); Synth.addMessageFromHolder (holder);", "370 Hz" },
    { forWheel,     "Message.ignoreEvent (true); Message.store (holder); Synth.sendController (129, holder.getControllerValue());", "523 Hz" },

    // Notes of the script
    { forNote,      "Message.ignoreEvent (true); Synth.playNote (72, 100);", "523 Hz" },
    { forNote,      "Message.ignoreEvent (true); Synth.noteOffByEventId (Synth.playNote (72, 100));", "silence" },
    { forNote,      "Message.ignoreEvent (true); Synth.noteOffDelayedByEventId (Synth.playNote (72, 100), 44100);", "523 Hz" },
    { forNote,      "Message.ignoreEvent (true); Synth.addNoteOn (1, 72, 100, 4410); Synth.addNoteOff (1, 72, 8820);", "silence" },
    { forNote,      "Message.ignoreEvent (true); Message.store (holder); holder.setNoteNumber (72); Synth.addMessageFromHolder (holder);", "523 Hz" },
    { forNote,      "Synth.addVolumeFade (Message.makeArtificial(), 100, -12);", "262 Hz -12 dB" },
    { forNote,      "Synth.addVolumeFade (Message.makeArtificial(), 100, -144);", "silence" },
    { forNote,      "Synth.addVolumeFade (Message.makeArtificial(), 100, 200);", "262 Hz 36 dB" },
    { forNote,      "Synth.addPitchFade (Message.makeArtificial(), 100, 12, 0);", "523 Hz" },
    { forNote,      "Synth.addPitchFade (Message.makeArtificial(), 100, 0, 200);", "294 Hz" },
    { forNote,      "Synth.addPitchFade (Message.makeArtificial(), 100, 0, -1200);", "131 Hz" },
    { whilePlaying, "hear (bells); Synth.playNoteWithStartOffset (1, 60, 100, 44100);", "silence" },
    { whilePlaying, "Synth.playNote (60, 100); r = Engine.getNumVoices();", "1" },
    { whilePlaying, "Engine.allNotesOff();", "silence" },
    { whilePlaying, "r = [Synth.getNumPressedKeys(), Synth.isKeyDown (60), Synth.isKeyDown (61)];", "[1 true false]" },

    // Time
    { atStart,      "r = [Engine.getSampleRate(), Engine.getSamplesForMilliSeconds (1000)];", "[44100.0 44100.0]" },
    { whilePlaying, "Engine.setHostBpm (60); r = [Engine.getSampleRate(), Engine.getMilliSecondsForTempo (5), Engine.getQuarterBeatsForSamples (48000)];", "[48000.0 1000.0 1.0]" },

    // Modules
    { atStart,      "tone.setAttribute (tone.Gain, tone.getAttribute (tone.Gain) / 4);", "262 Hz -12 dB" },
    { whilePlaying, "gain.setAttribute (gain.Gain, -12);", "262 Hz -12 dB" },
    { whilePlaying, "gain.setAttribute (gain.Gain, -12); gain.setBypassed (true);", "262 Hz" },
    { atStart,      "const var state = gain.exportState(); gain.setAttribute (gain.Gain, -12); gain.restoreState (state);", "262 Hz" },
    { atStart,      "tone.addModulator (1, \"Constant\", \"New\").setIntensity (0.75);", "262 Hz -12 dB" },
    { atStart,      "tone.addModulator (2, \"Constant\", \"New\").setIntensity (12);", "523 Hz" },
    { atStart,      "const var e = Synth.addEffect (\"SimpleGain\", \"New\", -1); e.setAttribute (e.Gain, -12);", "262 Hz -12 dB" },
    { atStart,      "const var e = Synth.addEffect (\"SimpleGain\", \"New\", -1); e.setAttribute (e.Gain, -12); Synth.removeEffect (e);", "262 Hz" },
    { atStart,      "const var e = Synth.getSlotFX (\"Slot\").setEffect (\"SimpleGain\"); e.setAttribute (e.Gain, -12);", "262 Hz -12 dB" },
    { whilePlaying, "r = [matrix.getSourceGainValue (0) > 0.001, sum.getSourceGainValue (1) > 0.001];", "[true true]" },
    { atStart,      "matrix.clear();", "silence" },

    // Samples
    { atStart,      "hear (bells);", "262 Hz" },
    { atStart,      "hear (bells); sampler.loadSampleMap (\"Other\");", "392 Hz" },
    { atStart,      "hear (bells); sampler.setActiveGroup (2);", "523 Hz" },
    { atStart,      "hear (bells); sampler.setSoundPropertyForAllSamples (sampler.Pitch, 100);", "277 Hz" },
    { atStart,      "hear (bells); sampler.selectSounds (\"^.PROJECT_FOLDER.c3\"); sampler.setSoundPropertyForSelection (sampler.Volume, -12);", "262 Hz -12 dB" },
    { atStart,      "r = [sampler.createSelection (\"c\").length, sampler.createSelection (\"instrument\").length, sampler.createSelection (\"/\").length];", "[2 0 0]" },
    { atStart,      "hear (bells); sampler.createSelection (\"c3\")[0].set (sampler.FileName, \"{PROJECT_FOLDER}g3.wav\");", "392 Hz", "262 Hz" },
    { atStart,      "r = sampler.getSoundProperty (sampler.FileName, 1);", "'{PROJECT_FOLDER}c4.wav'" },

    { whilePlaying, "r = Engine.getPreloadProgress();", "0.0" },

    // Values
    { atStart,      "r = [0.9, 0.1, 0.5]; Engine.sortWithFunction (r, function (a, b) { return a - b; });", "[0.1 0.5 0.9]" }
};

constexpr auto preset = R"(<Processor Type="SynthChain" ID="Functions"><ChildProcessors>
  <Processor Type="MidiProcessorChain" ID="Midi Processor"><ChildProcessors>
    <Processor Type="ScriptProcessor" ID="Interface" Script="{EXTERNAL_SCRIPT}Interface.js"/>
  </ChildProcessors></Processor>
  <Processor Type="EffectChain" ID="FX"><ChildProcessors>
    <Processor Type="SimpleGain" ID="Gain"/>
    <Processor Type="SlotFX" ID="Slot"/>
  </ChildProcessors></Processor>
  <Processor Type="SineSynth" ID="Tone" Gain="0.01"><ChildProcessors>
    <Processor Type="ModulatorChain" ID="GainModulation"><ChildProcessors><Processor Type="AHDSR" ID="ToneEnvelope" Attack="1.0" Sustain="0.0" Release="10.0"/></ChildProcessors></Processor>
    <Processor Type="ModulatorChain" ID="PitchModulation"><ChildProcessors><Processor Type="PitchWheel" ID="Wheel" Intensity="1.0"/></ChildProcessors></Processor>
  </ChildProcessors></Processor>
  <Processor Type="StreamingSampler" ID="Bells" Gain="0.01" Bypassed="1" SampleMapID="Bells"><ChildProcessors>
    <Processor Type="ModulatorChain" ID="GainModulation"><ChildProcessors><Processor Type="AHDSR" ID="BellsEnvelope" Attack="1.0" Sustain="0.0" Release="10.0"/></ChildProcessors></Processor>
  </ChildProcessors></Processor>
</ChildProcessors></Processor>)";

constexpr auto script = R"(Content.makeFrontInterface (600, 400);
const var tone = Synth.getChildSynth ("Tone");
const var bells = Synth.getChildSynth ("Bells");
const var sampler = Synth.getSampler ("Bells");
const var gain = Synth.getEffect ("Gain");
const var matrix = Synth.getRoutingMatrix ("Tone");
const var sum = Synth.getRoutingMatrix ("Functions");
const var holder = Engine.createMessageHolder();
sampler.enableRoundRobin (false);
reg r;
inline function hear (synth)        { tone.setBypassed (true); synth.setBypassed (false); }
inline function press()             { WHILE_PLAYING }
function onNoteOn()                 { if (! Message.isArtificial()) { FOR_NOTE } }
function onNoteOff()                {}
function onController()             { if (! Message.isArtificial()) { FOR_WHEEL } }
function onTimer()                  {}
function onControl (number, value)  {}
AT_START)";

juce::String makeScript (const Row& row)
{
    const auto codeFor = [&] (When when) { return row.when == when ? row.code : ""; };
    return juce::String (script).replace ("AT_START", codeFor (atStart)).replace ("FOR_NOTE", codeFor (forNote))
                                .replace ("FOR_WHEEL", codeFor (forWheel)).replace ("WHILE_PLAYING", codeFor (whilePlaying));
}

constexpr double sampleRate = 48000.0;
constexpr int blockSize = 480;

void writeSample (const char* name, double frequency)
{
    juce::AudioBuffer<float> tone (1, 48000);

    for (int i = 0; i < tone.getNumSamples(); ++i)
        tone.setSample (0, i, static_cast<float> (std::sin (juce::MathConstants<double>::twoPi * frequency * i / sampleRate)));

    writeWav (testHome().getChildFile ("instrument/samples").getChildFile (name), tone, sampleRate, 16);
}

/** Its samples are WAV files, as in the workbench. */
OpenedInstrument::Places writeInstrument()
{
    const auto folder = testHome().getChildFile ("instrument");
    const auto write = [&] (const char* name, const juce::String& text)
    {
        REQUIRE (folder.getChildFile (name).create().wasOk());
        REQUIRE (folder.getChildFile (name).replaceWithText (text));
    };

    write ("product.json", R"({ "name": "Functions", "maker": "Somebody", "version": "1.0.0", "archiveVersion": "1.0.0", "pluginCode": "Func", "makerCode": "Some", "category": "Synth" })");
    write ("preset.xml", preset);
    write ("scripts/Interface.js", makeScript (rows[0]));
    write ("maps/Bells.xml", R"(<samplemap ID="Bells" RRGroupAmount="2" MicPositions=";">
        <sample FileName="{PROJECT_FOLDER}c3.wav" Root="60" LoKey="0" HiKey="127" LoVel="0" HiVel="127" RRGroup="1" SampleStartMod="44100"/>
        <sample FileName="{PROJECT_FOLDER}c4.wav" Root="60" LoKey="0" HiKey="127" LoVel="0" HiVel="127" RRGroup="2"/></samplemap>)");
    write ("maps/Other.xml", R"(<samplemap ID="Other" RRGroupAmount="1" MicPositions=";">
        <sample FileName="{PROJECT_FOLDER}g3.wav" Root="60" LoKey="0" HiKey="127" LoVel="0" HiVel="127" RRGroup="1"/></samplemap>)");
    REQUIRE (folder.getChildFile ("samples").createDirectory().wasOk());
    writeSample ("c3.wav", 261.6);
    writeSample ("c4.wav", 523.3);
    writeSample ("g3.wav", 392.0);
    return { .instrument = folder, .maps = {}, .home = {} };
}

/** Its samples are packed, as for the plug-in. */
OpenedInstrument::Places packInstrument (const juce::File& instrument)
{
    const auto folder = testHome().getChildFile ("packed"), maps = testHome().getChildFile ("maps");
    REQUIRE (instrument.copyDirectoryTo (folder));
    REQUIRE (folder.getChildFile ("samples").deleteRecursively());
    packer::Settings settings;
    settings.draftFolder = instrument.getChildFile ("maps");
    settings.maps = settings.draftFolder.findChildFiles (juce::File::findFiles, false);
    settings.wavFolder = instrument.getChildFile ("samples");
    settings.sampleFolder = folder.getChildFile ("samples");
    settings.mapFolder = maps;
    packer::pack (settings, [] (const juce::String&) {});
    return { .instrument = folder, .maps = maps, .home = {} };
}

/** Pitch and volume, such as "262 Hz -12 dB". */
juce::String describeSound (const juce::AudioBuffer<float>& audio, float plainLevel)
{
    const auto numSamples = audio.getNumSamples();
    const auto* samples = audio.getReadPointer (0);
    const auto decibels = juce::roundToInt (juce::Decibels::gainToDecibels (audio.getRMSLevel (0, 0, numSamples) / plainLevel));
    int first = 0, last = 0, numWaves = -1;

    for (int i = 1; i < numSamples; ++i)
        if (samples[i - 1] <= 0.0f && samples[i] > 0.0f && ++numWaves >= 0)
            (numWaves == 0 ? first : last) = i;

    if (decibels <= -60 || numWaves < 1)
        return "silence";

    return juce::String (juce::roundToInt (sampleRate * numWaves / (last - first))) + " Hz" + (decibels != 0 ? " " + juce::String (decibels) + " dB" : juce::String());
}

juce::String play (FrontendProcessor& plugin, When when, float& plainLevel)
{
    auto& engine = *dynamic_cast<JavascriptMidiProcessor&> (*Processor::findProcessorWithId (plugin.getMainSynthChain(), "Interface")).getScriptEngine();

    plugin.setNonRealtime (true);       // waits for what the script asks others to do
    plugin.prepareToPlay (sampleRate, blockSize);
    juce::AudioBuffer<float> audio (plugin.getTotalNumOutputChannels(), blockSize), heard (1, 10 * blockSize);

    for (int block = 0; block < 60; ++block)
    {
        juce::MidiBuffer midi;

        if (block == 10)
            midi.addEvent (juce::MidiMessage::noteOn (1, 60, 0.8f), 0);

        if (block == 20 && when == forWheel)
            midi.addEvent (juce::MidiMessage::pitchWheel (1, 16383), 0);

        if (block == 30 && when == whilePlaying)
        {
            const LockHelpers::SafeLock lock (&plugin, LockHelpers::Type::ScriptLock);
            engine.evaluate ("press()");
        }

        plugin.processBlock (audio, midi);

        if (block >= 50)
            heard.copyFrom (0, (block - 50) * blockSize, audio, 0, 0, blockSize);
    }

    if (plainLevel == 0.0f)
        plainLevel = heard.getRMSLevel (0, 0, heard.getNumSamples());

    const LockHelpers::SafeLock lock (&plugin, LockHelpers::Type::ScriptLock);
    const auto result = engine.evaluate ("r");
    return result.isVoid() || result.isUndefined() ? describeSound (heard, plainLevel) : describe (result);
}

} // namespace

TEST_CASE ("Functions of scripts do what their help says, in the workbench and in the plug-in")
{
    const auto unpacked = writeInstrument();

    for (const auto& places : { unpacked, packInstrument (unpacked.instrument) })
    {
        OpenedInstrument instrument (places);
        auto texts = readInstrumentTexts (places.instrument);
        float plainLevel = 0.0f;

        for (const auto& row : rows)
        {
            CAPTURE (places.instrument.getFileName());
            CAPTURE (std::string (row.code));
            texts.scripts.getChild (0).setProperty ("Content", makeScript (row), nullptr);
            instrument.makeNext (texts);
            instrument.takeNext();
            CHECK (play (instrument.getPlugin(), row.when, plainLevel).toStdString() == std::string (places.maps == juce::File() ? row.effect : row.inPlugin));
        }
    }
}
