/*
 * Measures sending a pooled change notice, once for broadcasters whose earlier notice was
 * delivered and once for one whose notice is still pending. Both suspend the updater's timer; the
 * first calls timerCallback() by hand, the second not at all.
 */
#include "base/notices/SafeChangeBroadcaster.h"
#include "benchmarks/support/Limits.h"

using namespace orva;
using namespace orva::bench;

namespace
{
/** A notice that is queued, delivered and queued again. */
void sendPooledNotice (benchmark::State& state)
{
    PooledUIUpdater updater;
    updater.suspendTimer (true);
    std::vector<std::unique_ptr<SafeChangeBroadcaster>> broadcasters;

    for (int i = 0; i < 1000; ++i)
    {
        broadcasters.push_back (std::make_unique<SafeChangeBroadcaster>());
        broadcasters.back()->enablePooledUpdate (&updater);
    }

    // Counts a pass over the 1000 broadcasters as 1000 iterations, which makes the time an average
    // for one notice.
    while (state.KeepRunningBatch ((benchmark::IterationCount) broadcasters.size()))
    {
        for (auto& b : broadcasters)
            b->sendPooledChangeMessage();

        // Keeps the delivery out of the measured time.
        state.PauseTiming();
        updater.timerCallback();
        state.ResumeTiming();
    }

    atMost (state, cpuTime, 200e-9);
}

/** A notice that is already on its way. */
void repeatPooledNotice (benchmark::State& state)
{
    PooledUIUpdater updater;
    updater.suspendTimer (true);
    SafeChangeBroadcaster broadcaster;
    broadcaster.enablePooledUpdate (&updater);

    for (auto _ : state)
        broadcaster.sendPooledChangeMessage();

    atMost (state, cpuTime, 100e-9);
}
} // namespace

BENCHMARK (sendPooledNotice);
BENCHMARK (repeatPooledNotice);
