#include "benchmarks/support/Limits.h"
#include "core/macros/MacroManager.h"
#include "modules/Modules.h"
#include "modules/synths/SineSynth.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;

namespace
{

constexpr double sampleRate = 48000.0;
constexpr int blockSize = 512;

/** One sine synthesiser with its envelope in the root. */
struct SineInstrument
{
    SineInstrument()
    {
        registerModules();
        instance.getGlobalSettingManager().voiceAmountMultiplier = 1;

        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 256));
        auto added = std::make_unique<SineSynth> (&instance, "Sine", 256);
        synth = added.get();
        root.getHandler()->add (std::move (added), nullptr);
        instance.prepareForPlayback (sampleRate, blockSize);
    }

    void render()    { instance.renderBlock (audio, midi); }

    test::HeadlessInstance instance;
    SineSynth* synth;
    juce::AudioBuffer<float> audio { 2, blockSize };
    juce::MidiBuffer midi;
};

void idleSynthesiser (benchmark::State& state)
{
    SineInstrument instrument;
    instrument.render();
    const OrvaEventBuffer noEvents;

    for (auto _ : state)
        instrument.synth->renderBlock (instrument.audio, noEvents);

    bench::atMost (state, bench::cpuTime, 2.0e-6);
}

void soundingVoices (benchmark::State& state)
{
    SineInstrument instrument;
    const auto numVoices = static_cast<int> (state.range (0));

    for (int i = 0; i < numVoices; ++i)
        instrument.midi.addEvent (juce::MidiMessage::noteOn (1 + i / 64, 30 + i % 64, 0.5f), 0);

    for (int i = 0; i < 100; ++i)
        instrument.render();

    if (instrument.synth->countActiveVoices() != numVoices)
        state.SkipWithError (("not all voices sound: " + std::to_string (instrument.synth->countActiveVoices())).c_str());

    for (auto _ : state)
        instrument.render();

    bench::countAudio (state, blockSize, sampleRate);
    bench::atMost (state, bench::cpuTime, 0.08 * blockSize / sampleRate);    // 8 % of a core
}

void notesPerBlock (benchmark::State& state)
{
    SineInstrument instrument;
    int note = 0;

    for (auto _ : state)
    {
        for (int i = 0; i < 16; ++i, ++note)
        {
            instrument.midi.addEvent (juce::MidiMessage::noteOn (1, note % 128, 0.5f), i * 32);
            instrument.midi.addEvent (juce::MidiMessage::noteOff (1, (note + 112) % 128), i * 32);
        }

        instrument.render();
    }

    bench::countAudio (state, blockSize, sampleRate);
}

} // namespace

BENCHMARK (idleSynthesiser);
BENCHMARK (soundingVoices)->Arg (1)->Arg (16)->Arg (128);      // 192 keys are held at once, and no more
BENCHMARK (notesPerBlock);
