/*
 * Measures how long PoolBlobReader takes to open a blob of 13 items, with small and with large
 * items. createBlob() writes the blob once before the loop, and openPool() opens it again and
 * again from memory.
 */
#include "base/pools/PoolBlob.h"
#include "benchmarks/support/Limits.h"

using namespace orva;
using namespace orva::bench;

namespace
{

juce::MemoryBlock createBlob (size_t itemSize)
{
    PoolBlobWriter writer;

    for (int i = 0; i < 13; ++i)
        writer.addItem ("{PROJECT_FOLDER}picture" + juce::String (i) + ".png", {}, juce::MemoryBlock (itemSize, true));

    juce::MemoryOutputStream stream;
    writer.writeTo (stream);
    return stream.getMemoryBlock();
}

void openPool (benchmark::State& state, size_t itemSize)
{
    // The streams read this block in place without a copy, so it has to outlive the reader and is
    // declared first.
    const auto blob = createBlob (itemSize);
    PoolBlobReader reader;

    for (auto _ : state)
        reader.open (std::make_unique<juce::MemoryInputStream> (blob, false));

    atMost (state, cpuTime, 0.2e-3);
}

void openSmallPool (benchmark::State& state)    { openPool (state, 100); }
void openLargePool (benchmark::State& state)    { openPool (state, 2'000'000); }

BENCHMARK (openSmallPool);
BENCHMARK (openLargePool);

// Only the metadata is expanded: 20000 times the data may not matter much.
const Comparison opening ("openLargePool", "openSmallPool", 3.0);

} // namespace
