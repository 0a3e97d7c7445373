/*
 * Measures the cost of asking an audio pool for an item it already holds. The setup writes 13
 * stereo buffers into a blob, restores the pool from it and loads all the references it lists, so
 * that the timed loop meets a loaded item.
 */
#include "benchmarks/support/Limits.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"
#include "core/pools/PoolDataProvider.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;
using namespace orva::bench;

/** Asks the pool for a resource that is loaded already, as each module, script and widget does that shows or plays it again. */
static void serveLoadedItem (benchmark::State& state)
{
    const juce::ScopedJuceInitialiser_GUI juce;
    test::HeadlessInstance instance;
    auto& pool = instance.getSampleManager().getFileHandler().getPoolCollection().getPool<juce::AudioBuffer<float>>();

    PoolBlobWriter writer;
    juce::AudioBuffer<float> audio (2, 100000);
    audio.clear();

    for (int i = 0; i < 13; ++i)
    {
        juce::MemoryOutputStream item;
        PoolItemCodec::writeItem (item, audio);
        writer.addItem ("{PROJECT_FOLDER}" + juce::String (i) + ".wav", {}, item.getMemoryBlock());
    }

    juce::MemoryOutputStream blob;
    writer.writeTo (blob);
    // getMemoryBlock() returns a temporary, so the stream has to keep a copy of its own.
    pool.getDataProvider().restorePool (std::make_unique<juce::MemoryInputStream> (blob.getMemoryBlock(), true));

    for (const auto& reference : pool.getListOfAllReferences (true))
        pool.loadFromReference (reference);

    // The 13 items have the indices 0 to 12.
    const auto last = pool.getReference (12);

    for (auto _ : state)
        benchmark::DoNotOptimize (pool.loadFromReference (last).getData());

    atMost (state, cpuTime, 10.0e-6);
}

BENCHMARK (serveLoadedItem);
