/*
 * Measures pooled change notices, reads and fills of a lookup table, reads of a slider pack and
 * the filling of an event buffer. Each function sets up its objects before the loop over the
 * benchmark state, so that the setup is not timed. DoNotOptimize keeps results that nothing else
 * uses from being optimised away.
 */
#include "base/data/SliderPackData.h"
#include "base/data/Table.h"
#include "base/events/OrvaEventBuffer.h"

#include <benchmark/benchmark.h>

using namespace orva;

namespace
{
/** A notice that is queued, delivered and queued again. */
void sendPooledNotice (benchmark::State& state)
{
    // Declared before the broadcasters, which are given its address, so that it is destroyed after
    // them.
    PooledUIUpdater updater;
    updater.suspendTimer (true);
    std::vector<std::unique_ptr<SafeChangeBroadcaster>> broadcasters;

    for (int i = 0; i < 1000; ++i)
    {
        broadcasters.push_back (std::make_unique<SafeChangeBroadcaster>());
        broadcasters.back()->enablePooledUpdate (&updater);
    }

    // One pass counts as 1000 iterations, so the reported time is that of one notice.
    while (state.KeepRunningBatch ((benchmark::IterationCount) broadcasters.size()))
    {
        for (auto& b : broadcasters)
            b->sendPooledChangeMessage();

        // The delivery happens outside the timing; without it, the next pass would send notices
        // that are still pending.
        state.PauseTiming();
        updater.timerCallback();
        state.ResumeTiming();
    }
}

/** One that is already on its way. */
void repeatPooledNotice (benchmark::State& state)
{
    PooledUIUpdater updater;
    updater.suspendTimer (true);
    SafeChangeBroadcaster broadcaster;
    broadcaster.enablePooledUpdate (&updater);

    // timerCallback() is not called here, so after the first pass the notice is still waiting.
    for (auto _ : state)
        broadcaster.sendPooledChangeMessage();
}

void readTable (benchmark::State& state)
{
    SampleLookupTable table;
    table.fillLookUpTable();
    double position = 0.0;

    for (auto _ : state)
    {
        benchmark::DoNotOptimize (table.getInterpolatedValue (position));
        position = position < 511.0 ? position + 0.37 : 0.0;
    }
}

void fillTable (benchmark::State& state)
{
    SampleLookupTable table;
    table.setGraphPoints ({ Table::GraphPoint { 0.0f, 0.1f, 0.3f }, Table::GraphPoint { 0.3f, 0.7f, 0.2f }, Table::GraphPoint { 1.0f, 1.0f, 0.9f } });

    for (auto _ : state)
        table.fillLookUpTable();
}

void readSlider (benchmark::State& state)
{
    SliderPackData data;
    data.setNumSliders (128);
    int index = 0;

    for (auto _ : state)
        benchmark::DoNotOptimize (data.getValue (index++ & 127));
}

/** A dense block: 64 events in order, then aligned. */
void fillEventBuffer (benchmark::State& state)
{
    OrvaEventBuffer buffer;

    for (auto _ : state)
    {
        buffer.clear();

        for (int i = 0; i < 64; ++i)
        {
            OrvaEvent event (OrvaEvent::Type::NoteOn, i, 100);
            // Steps of 7 put the last event at 63 * 7 = 441, inside the 512 passed to
            // alignEventsToRaster().
            event.setTimeStamp (i * 7);
            buffer.addEvent (event);
        }

        buffer.alignEventsToRaster (512);
        benchmark::DoNotOptimize (buffer);
    }
}
} // namespace

BENCHMARK (sendPooledNotice);
BENCHMARK (repeatPooledNotice);
BENCHMARK (readTable);
BENCHMARK (fillTable);
BENCHMARK (readSlider);
BENCHMARK (fillEventBuffer);
