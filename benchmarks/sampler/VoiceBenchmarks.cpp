/*
 * Sets the sampler's streamed voices against FluidSynth, which plays the same recordings from
 * memory. streamedVoices loads the Sustain map into a ProductSampler, while Fluid builds a sound
 * font in code whose one preset starts its voices in startNote. Both sides play untimed iterations
 * until the wanted notes sound, then start and end some in each timed one, and wait for a loader
 * thread while the clock stands. The initialiser of isRegistered registers all combinations of
 * voice number and block size, with a comparison for each.
 */
#include <fluidsynth.h>
#include <pthread.h>
#include "benchmarks/sampler/ProductSamples.h"
#include "benchmarks/sampler/VoiceNotes.h"
#include "benchmarks/support/Limits.h"
#include "codec/OrvaLosslessAudioFormatReader.h"
#include "core/controller/SampleManager.h"

namespace orva::bench
{

namespace
{

// CPU time that the given thread has used so far, in seconds. Time it spends asleep adds nothing.
// The thread must still exist, because its clock is looked up by its handle.
double getCpuSeconds (juce::Thread::ThreadID thread)
{
    clockid_t clock;
    timespec time {};
    pthread_getcpuclockid ((pthread_t) thread, &clock);
    clock_gettime (clock, &time);
    return (double) time.tv_sec + 1.0e-9 * (double) time.tv_nsec;
}

/** Nobody holds 240 keys: so many voices are samples on top of each other. */
int getNumLayers (int numVoices)    { return numVoices > 128 ? 2 : 1; }

// Appends number - 1 further copies of the samples. A ValueTree is a handle to shared data, so the
// caller's tree grows too. With 3 samples and number 2, i runs from 3 to 5 and copies children 0
// to 2; with number 1 nothing is added.
juce::ValueTree makeLayers (juce::ValueTree map, int number)
{
    // Each layer needs copies, as a node can have only one parent.
    for (int numSamples = map.getNumChildren(), i = numSamples; i < number * numSamples; ++i)
        map.appendChild (map.getChild (i - numSamples).createCopy(), nullptr);

    return map;
}

void streamedVoices (benchmark::State& state)
{
    const auto numVoices = (int) state.range (0), blockSize = (int) state.range (1), numLayers = getNumLayers (numVoices);
    ProductSampler product;
    product.instance.getGlobalSettingManager().voiceAmountMultiplier = 1;
    // Both limits lie above the 240 voices of the largest run.
    product.sampler->setAttribute (ModulatorSampler::VoiceAmount, 256.0f, juce::dontSendNotification);
    product.sampler->setAttribute (ModulatorSynth::VoiceLimit, 256.0f, juce::dontSendNotification);
    product.sampler->loadEmbeddedValueTree (makeLayers (ProductSampler::readMap ("Sustain"), numLayers));

    auto& loader = product.instance.getSampleThreadPool();
    // This already plays the start, so the map must be loaded before. 240 voices are 120 notes of
    // two layers: four begin per iteration, and 34 iterations come first.
    NotePlayer player (product.instance, numVoices / numLayers, blockSize);
    // Read after the start, so that the counter covers only what is loaded for the loop below.
    // That includes the work done while the clock is paused.
    const auto loadingStart = getCpuSeconds (loader.getThreadId());

    for (auto _ : state)
    {
        player.renderNext();
        state.PauseTiming();
        player.waitForLoader();
        state.ResumeTiming();
    }

    // Layers are divided out, as Notes counts keys: 240 voices are 120 notes, and the count may be
    // off by the four notes of one iteration.
    if (! player.notes.doSound (product.sampler->countActiveVoices() / numLayers))
        state.SkipWithError (("not all voices sound: " + std::to_string (product.sampler->countActiveVoices())).c_str());

    countAudio (state, samplesPerIteration, sampleRate);
    state.counters["us of loading"] = (getCpuSeconds (loader.getThreadId()) - loadingStart) * 1.0e6 / (double) state.iterations();
}

//==============================================================================
/** FluidSynth with the samples that the sampler plays for the same notes, all of them in memory.

    Each of its voices has a low-pass filter that can't be switched off, and may have a second one, which tells what a filter takes. */
class Fluid
{
public:
    Fluid (int layers, int numFilters) : numLayers (layers)
    {
        // One core keeps the rendering in the calling thread, and the polyphony of 300 leaves room
        // above 240 voices.
        for (auto [setting, value] : { std::pair ("synth.reverb.active", 0), { "synth.chorus.active", 0 }, { "synth.cpu-cores", 1 }, { "synth.polyphony", 300 } })
            fluid_settings_setint (settings, setting, value);

        fluid_settings_setnum (settings, "synth.sample-rate", sampleRate);
        synth = new_fluid_synth (settings);
        fluid_synth_set_custom_filter (synth, numFilters == 2 ? FLUID_IIR_LOWPASS : FLUID_IIR_DISABLED, 0);
        loadSamples();

        // Bank and program are ignored, so every request gets the one preset. The two null
        // functions would list the presets, which FluidSynth allows to be left out.
        auto* font = new_fluid_sfont ([] (fluid_sfont_t*) { return "Sustain"; },
                                      [] (fluid_sfont_t* f, int, int) { return static_cast<Fluid*> (fluid_sfont_get_data (f))->preset; },
                                      nullptr, nullptr, [] (fluid_sfont_t* f) { delete_fluid_sfont (f); return 0; });
        // Functions without captures find their object through this pointer, so a Fluid must stay
        // where it was built.
        fluid_sfont_set_data (font, this);

        preset = new_fluid_preset (font, [] (fluid_preset_t*) { return "Sustain"; }, [] (fluid_preset_t*) { return 0; },
                                   [] (fluid_preset_t*) { return 0; }, startNote, [] (fluid_preset_t*) {});
        // The preset's own free function does nothing, because the destructor deletes it.
        fluid_preset_set_data (preset, this);

        const auto id = (unsigned) fluid_synth_add_sfont (synth, font);

        // Selecting a program asks the font for its preset, which must be set by now. Notes uses
        // up to eight channels, so all of them get it.
        for (int channel = 0; channel < fluid_synth_count_midi_channels (synth); ++channel)
            fluid_synth_program_select (synth, channel, id, 0, 0);

        // The channel -1 stands for all channels.
        fluid_synth_set_interp_method (synth, -1, FLUID_INTERP_LINEAR);
    }

    // The synthesiser goes first, since it uses the settings, the font and the samples until its
    // end.
    ~Fluid()
    {
        delete_fluid_synth (synth);
        delete_fluid_preset (preset);
        delete_fluid_settings (settings);

        for (auto& [key, sample] : samples)
            delete_fluid_sample (sample);
    }

    fluid_synth_t* get() const noexcept    { return synth; }

private:
    void loadSamples()
    {
        // The reader takes over the released stream and deletes it.
        olac::OrvaLosslessAudioFormatReader reader (juce::File (ORVA_SAMPLES).getChildFile ("Sustain.ch1").createInputStream().release());

        for (const auto& node : ProductSampler::readMap ("Sustain"))
        {
            // Only samples with RRGroup 1 whose velocities include 20 are kept: a range from 1 to
            // 30 stays, one from 21 to 60 goes. Roots above the last key played are left out.
            if ((int) node["RRGroup"] != 1 || (int) node["LoVel"] > Notes::velocity || (int) node["HiVel"] < Notes::velocity || (int) node["Root"] > Notes::lastKey)
                continue;

            juce::AudioBuffer<float> audio (1, node["MonolithLength"]);
            // All samples lie one after the other in this file, so the offset is where this one
            // begins.
            reader.read (&audio, 0, audio.getNumSamples(), node["MonolithOffset"], true, false);

            std::vector<short> data ((size_t) audio.getNumSamples());
            // FluidSynth takes 16-bit values. The factor keeps full scale within a short: 1.0
            // becomes 32767.
            std::transform (audio.getReadPointer (0), audio.getReadPointer (0) + data.size(), data.begin(), [] (float s) { return (short) (s * 32767.0f); });

            auto* sample = new_fluid_sample();
            // The final 1 makes FluidSynth copy the data, as the vector is gone after this turn of
            // the loop.
            fluid_sample_set_sound_data (sample, data.data(), nullptr, (unsigned) data.size(), (unsigned) (double) node["SampleRate"], 1);
            fluid_sample_set_pitch (sample, node["Root"], 0);
            samples[node["HiKey"]] = sample;
        }
    }

    // FluidSynth calls this for each note-on. It starts one voice per layer; a voice that can't be
    // had is left out, and the note still counts as started.
    static int startNote (fluid_preset_t* p, fluid_synth_t* s, int channel, int key, int velocity)
    {
        const auto& fluid = *static_cast<Fluid*> (fluid_preset_get_data (p));

        for (int i = 0; i < fluid.numLayers; ++i)
        {
            // Finds the sample with the lowest upper key that isn't below this one: with entries
            // at 40 and 45, key 41 gets the second. A key must not lie above the last entry.
            if (auto* voice = fluid_synth_alloc_voice (s, fluid.samples.lower_bound (key)->second, channel, key, velocity))
            {
                // The second filter gets the cutoff of the built-in one.
                fluid_voice_gen_set (voice, GEN_CUSTOM_FILTERFC, fluid_voice_gen_get (voice, GEN_FILTERFC));
                fluid_synth_start_voice (s, voice);
            }
        }

        return FLUID_OK;
    }

    const int numLayers;
    std::map<int, fluid_sample_t*> samples;     // by the highest key
    fluid_settings_t* settings = new_fluid_settings();
    fluid_synth_t* synth = nullptr;
    fluid_preset_t* preset = nullptr;
};

template <int numFilters>
void fluidVoices (benchmark::State& state)
{
    const auto numVoices = (int) state.range (0), blockSize = (int) state.range (1), numLayers = getNumLayers (numVoices);
    const Fluid fluid (numLayers, numFilters);
    auto* synth = fluid.get();
    juce::AudioBuffer<float> audio (2, blockSize);
    Notes notes (numVoices / numLayers);

    // The counterpart of NotePlayer::renderNext: the notes change once, then 2048 samples follow,
    // as 32 blocks of 64 or 4 of 512.
    const auto renderNextNote = [&]
    {
        notes.next ([&] (int channel, int key) { fluid_synth_noteon (synth, channel, key, Notes::velocity); },
                    [&] (int channel, int key) { fluid_synth_noteoff (synth, channel, key); });

        for (int i = 0; i < samplesPerIteration; i += blockSize)
            fluid_synth_write_float (synth, blockSize, audio.getWritePointer (0), 0, 1, audio.getWritePointer (1), 0, 1);
    };

    for (int i = 0; i < notes.getNumIterationsToStart(); ++i)
        renderNextNote();

    // To stop the clock and wait for a thread takes something, too, so it happens on both sides.
    SampleThreadPool pool;

    for (auto _ : state)
    {
        renderNextNote();
        state.PauseTiming();
        const LoaderIsDone wait (pool);
        state.ResumeTiming();
    }

    if (! notes.doSound (fluid_synth_get_active_voice_count (synth) / numLayers))
        state.SkipWithError ("not all voices sound");

    countAudio (state, samplesPerIteration, sampleRate);
}

const bool isRegistered = []
{
    for (const auto numVoices : { 32, 240 })     // a sampler has 256
        for (const auto blockSize : { 64, 512 })
        {
            for (auto* added : { benchmark::RegisterBenchmark ("streamedVoices", streamedVoices),
                                 benchmark::RegisterBenchmark ("fluidVoices", fluidVoices<1>),
                                 benchmark::RegisterBenchmark ("fluidVoicesWithTwoFilters", fluidVoices<2>) })
                added->Args ({ numVoices, blockSize })->Unit (benchmark::kMicrosecond);

            // The sampler's voices have no filter. In short blocks, they wait for memory as long as they compute.
            const auto load = "/" + std::to_string (numVoices) + "/" + std::to_string (blockSize);
            // The suffix must match the one that the benchmark library makes from the arguments,
            // such as "/240/512".
            Comparison ("streamedVoices" + load, "fluidVoices" + load, blockSize == 64 ? 0.6 : 0.5, "fluidVoicesWithTwoFilters" + load);
        }

    return true;
}();

} // namespace
} // namespace orva::bench
