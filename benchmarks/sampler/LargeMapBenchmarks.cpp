/*
 * Measures how editing, switching a microphone and removing samples grow with the size of a
 * sampler's map. Each benchmark builds its own LargeMap before the timed loop, so writing the file
 * and loading the map don't count. All of them run with 1000 and 10000 samples, and the
 * comparisons at the end relate the two times, which bounds the growth rather than the absolute
 * speed.
 */
#include "benchmarks/sampler/ProductSamples.h"
#include "benchmarks/support/Limits.h"
#include "core/threads/LockHelpers.h"

namespace orva::bench
{

/** A sampler with so many samples of two microphones, which all lie in one short file. Little of it is loaded: what counts is the bookkeeping. */
struct LargeMap : ProductSampler
{
    explicit LargeMap (int numSamples)
    {
        juce::AudioBuffer<float> audio (1, 20000);
        audio.clear();

        std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (new juce::FileOutputStream (file), 44100.0, 1, 16, {}, 0));
        writer->writeFromAudioSampleBuffer (audio, 0, audio.getNumSamples());
        // Deleting the writer completes the WAV header and closes the file, which has to happen
        // before the sampler opens it.
        writer = nullptr;

        juce::ValueTree map ("samplemap", { { "ID", "Large" }, { "MicPositions", "Close;Room;" } });

        for (int i = 0; i < numSamples; ++i)
        {
            // Keys wrap at 128: sample 130 starts at 130 and lies on key 2. The highest start,
            // 9999, is still within the 20000 samples of the file.
            juce::ValueTree sample ("sample", { { "FileName", file.getFullPathName() }, { "SampleStart", i }, { "LoKey", i % 128 }, { "HiKey", i % 128 }, { "HiVel", 127 } });

            for (int microphone = 0; microphone < 2; ++microphone)
                sample.appendChild ({ "file", { { "FileName", file.getFullPathName() } } }, nullptr);

            map.appendChild (sample, nullptr);
        }

        sampler->setAttribute (ModulatorSampler::PreloadSize, 1.0f, juce::dontSendNotification);
        sampler->loadEmbeddedValueTree (map);
    }

    ~LargeMap()     { file.deleteFile(); }

    const juce::File file = juce::File::createTempFile (".wav");
};

static void editAllSamples (benchmark::State& state)
{
    LargeMap map ((int) state.range (0));

    for (int volume = 0; auto _ : state)
    {
        // The value must differ from that of the last iteration, because a ValueTree tells its
        // listeners nothing when a property stays equal.
        volume = (volume + 1) % 10;

        for (auto sample : map.sampler->getSampleMap().getData())
            sample.setProperty ("Volume", -volume, nullptr);
    }
}

static void switchMicrophones (benchmark::State& state)
{
    LargeMap map ((int) state.range (0));

    for (auto _ : state)
        for (const auto isEnabled : { false, true })
            map.sampler->setMicEnabled ("Room", isEnabled);
}

static void removeSamples (benchmark::State& state)
{
    LargeMap map ((int) state.range (0));
    auto data = map.sampler->getSampleMap().getData();

    for (auto _ : state)
        while (data.getNumChildren() > 0)
            data.removeChild (data.getNumChildren() / 2, nullptr);
}

BENCHMARK (editAllSamples)->Arg (1000)->Arg (10000)->Unit (benchmark::kMillisecond);
BENCHMARK (switchMicrophones)->Arg (1000)->Arg (10000)->Unit (benchmark::kMillisecond);
// The first iteration empties the tree and a second would find nothing to remove, hence the fixed
// single iteration.
BENCHMARK (removeSamples)->Arg (1000)->Arg (10000)->Iterations (1)->Unit (benchmark::kMillisecond);

// Ten times as many samples, and room for what the processor's caches hold of the few
static const Comparison edits ("editAllSamples/10000", "editAllSamples/1000", 25.0);
static const Comparison microphones ("switchMicrophones/10000", "switchMicrophones/1000", 25.0);
static const Comparison removals ("removeSamples/10000", "removeSamples/1000", 25.0);

} // namespace orva::bench
