/*
 * Measures 48 notes in blocks of 64 for the wave, wavetable and sine synthesisers, alone or in a
 * group. Each benchmark hands renderVoices a function that fills the root chain; a NotePlayer then
 * brings the notes to their full number before the timed loop begins. The comparisons set the
 * results against FluidSynth's voices, and the group against the same synthesisers side by side.
 */
#include "benchmarks/sampler/ProductSamples.h"
#include "benchmarks/sampler/VoiceNotes.h"
#include "benchmarks/support/Limits.h"
#include "modules/synths/ModulatorSynthGroup.h"
#include "modules/synths/SineSynth.h"
#include "modules/synths/WaveSynth.h"
#include "modules/synths/WavetableSynth.h"

namespace orva::bench
{

namespace
{

constexpr int numVoices = 48, blockSize = 64;

/** Plays notes into an instrument that has only the synthesisers which the function adds to it. */
template <class AddSynths>
void renderVoices (benchmark::State& state, AddSynths&& addSynths)
{
    test::HeadlessInstance instance (ProductSampler::makeParts());
    instance.getGlobalSettingManager().voiceAmountMultiplier = 1;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 256));
    addSynths (root);

    // The constructor prepares playback and plays the untimed start, so the synthesisers must be
    // in the chain by now. For 48 voices, two notes begin per iteration and 48 / 2 + 4 = 28
    // iterations come first.
    NotePlayer player (instance, numVoices, blockSize);

    for (auto _ : state)
    {
        player.renderNext();
        state.PauseTiming();
        player.waitForLoader();
        state.ResumeTiming();
    }

    if (root.countActiveVoices() < numVoices - 1)
        state.SkipWithError (("not all voices sound: " + std::to_string (root.countActiveVoices())).c_str());

    countAudio (state, samplesPerIteration, sampleRate);
}

template <class Synth>
Synth& addSynth (Chain& chain)
{
    // The cast to a reference throws if the chain isn't a Processor as well.
    auto added = std::make_unique<Synth> (dynamic_cast<Processor&> (chain).getMainController(), "Synth", 256);
    auto& synth = *added;
    chain.getHandler()->add (std::move (added), nullptr);
    return synth;
}

void waveVoices (benchmark::State& state)
{
    renderVoices (state, [] (auto& root) { addSynth<WaveSynth> (root); });
}

void wavetableVoices (benchmark::State& state)
{
    renderVoices (state, [] (auto& root)
    {
        juce::ValueTree bank ("Bank");
        std::vector<float> samples (256 * 16);

        // Sixteen tables of 256 values, each a sine with one more period than the last. Index 256
        // begins the second table, where the factor is 2 and the phase a whole number of turns, so
        // it starts at zero again.
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = std::sin ((float) i * juce::MathConstants<float>::twoPi * (float) (1 + i / 256) / 256.0f);

        for (int note = 0; note < 128; ++note)
            bank.appendChild ({ "Set", { { "data", juce::var (samples.data(), samples.size() * sizeof (float)) }, { "amount", 16 }, { "noteNumber", note } } }, nullptr);

        const auto folder = root.getMainController()->getSampleManager().getFileHandler().getSubDirectory (FileHandlerBase::AudioFiles);
        folder.createDirectory();
        const auto file = folder.getChildFile ("bank.owt");
        // A FileOutputStream appends to a file that exists, so an old bank has to go first.
        file.deleteFile();

        if (juce::FileOutputStream stream (file); stream.openedOk())
            bank.writeToStream (stream);

        // The stream was closed at the end of the if, so the bank is completely written before it
        // is loaded.
        addSynth<WavetableSynth> (root).setInternalAttribute (WavetableSynth::LoadedBankIndex, 1.0f);
    });
}

/** The same synthesisers in a group, and beside each other. */
void groupVoices (benchmark::State& state)
{
    renderVoices (state, [] (auto& root)
    {
        auto& group = addSynth<ModulatorSynthGroup> (root);
        addSynth<SineSynth> (group).getGainChain()->getHandler()->clear();
        addSynth<WaveSynth> (group).getGainChain()->getHandler()->clear();
    });
}

void singleVoices (benchmark::State& state)
{
    renderVoices (state, [] (auto& root)
    {
        addSynth<SineSynth> (root);
        addSynth<WaveSynth> (root);
    });
}

BENCHMARK (waveVoices);
BENCHMARK (wavetableVoices);
BENCHMARK (groupVoices);
BENCHMARK (singleVoices);

// FluidSynth's voices stay as fast as they are. The sampler's were the measure until they had become twice as fast.
const Comparison waveVoice ("waveVoices", "fluidVoices/32/64", 2.0);
// The measure plays 32 voices, these benchmarks 48.
const Comparison wavetableVoice ("wavetableVoices", "fluidVoices/32/64", 1.4);
const Comparison groupVoice ("groupVoices", "singleVoices", 1.2);

} // namespace

} // namespace orva::bench
