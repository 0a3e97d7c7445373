/*
 * Measures the reading and filling of a lookup table and the reading of a slider pack, and sets a
 * limit on the CPU time after each loop.
 */
#include "base/data/SliderPackData.h"
#include "base/data/Table.h"
#include "benchmarks/support/Limits.h"

using namespace orva;
using namespace orva::bench;

namespace
{
void readTable (benchmark::State& state)
{
    SampleLookupTable table;
    table.fillLookUpTable();
    double position = 0.0;

    for (auto _ : state)
    {
        benchmark::DoNotOptimize (table.getInterpolatedValue (position));
        // Steps of 0.37 make most positions fractional; once 511 is reached, the position returns
        // to 0.
        position = position < 511.0 ? position + 0.37 : 0.0;
    }

    atMost (state, cpuTime, 10e-9);
}

void fillTable (benchmark::State& state)
{
    SampleLookupTable table;
    table.setGraphPoints ({ Table::GraphPoint { 0.0f, 0.1f, 0.3f }, Table::GraphPoint { 0.3f, 0.7f, 0.2f }, Table::GraphPoint { 1.0f, 1.0f, 0.9f } });

    for (auto _ : state)
        table.fillLookUpTable();

    atMost (state, cpuTime, 20e-6);
}

void readSlider (benchmark::State& state)
{
    SliderPackData data;
    data.setNumSliders (128);
    int index = 0;

    // The mask wraps the index to 0 to 127, which fits the 128 sliders: 128 & 127 is 0.
    for (auto _ : state)
        benchmark::DoNotOptimize (data.getValue (index++ & 127));

    atMost (state, cpuTime, 100e-9);
}
} // namespace

BENCHMARK (readTable);
BENCHMARK (fillTable);
BENCHMARK (readSlider);
