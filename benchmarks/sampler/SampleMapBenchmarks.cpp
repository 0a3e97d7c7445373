#include "benchmarks/sampler/ProductSamples.h"
#include "benchmarks/support/Limits.h"

namespace orva::bench
{

/** All maps of the instrument one after the other, with the starts of all samples, from the disk's cache. */
static void loadProductMaps (benchmark::State& state)
{
    ProductSampler product;
    std::vector<juce::ValueTree> maps;

    for (const auto* name : { "Sustain", "Release" })
        maps.push_back (ProductSampler::readMap (name));

    juce::int64 memory = 0;
    int numSamples = 0;

    for (auto _ : state)
    {
        memory = numSamples = 0;

        for (const auto& map : maps)
        {
            product.sampler->loadEmbeddedValueTree (map.createCopy());
            memory += product.sampler->getMemoryUsage();
            numSamples += product.sampler->getNumSounds();
        }
    }

    state.counters["samples"] = numSamples;
    state.counters["MB"] = (double) memory / 1.0e6;
    atMost (state, cpuTime, 0.5);
}
BENCHMARK (loadProductMaps)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
