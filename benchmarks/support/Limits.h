#pragma once

#include <benchmark/benchmark.h>
#include <string>

namespace orva::bench
{

/*  How a benchmark states what it must reach. ./bench prints each limit beside its value and fails when one is missed.
    Of several repetitions the best one counts, since the others were disturbed. A limit of time is the same amount of work on all
    machines: a slower one gets more seconds, and a faster one less.

        void renderPiano (benchmark::State& state)
        {
            for (auto _ : state)
                piano.render (block);

            countAudio (state, block.getNumSamples(), 44100.0);
            atLeast (state, realTime, 50);                          // 50 times as fast as it sounds
            atMost (state, cpuTime, 0.2e-3);                           // and 0.2 ms for a block
        }
        BENCHMARK (renderPiano);

        BENCHMARK (packOurs);
        BENCHMARK (packTheirs);
        const orva::bench::Comparison packing ("packOurs", "packTheirs", 1.5);      // ours may take 1.5 times as long
*/

/** The processor time of one iteration, in seconds. */
inline constexpr auto cpuTime = "time";

/** How many times faster than real time a benchmark renders, see countAudio. */
inline constexpr auto realTime = "times real time";

/** Call it after the loop: each iteration rendered that many samples. */
void countAudio (benchmark::State&, int samplesPerIteration, double sampleRate);

/** @param counter   `cpuTime`, or the name of any of the benchmark's counters */
void atLeast (benchmark::State&, const std::string& counter, double limit);
void atMost (benchmark::State&, const std::string& counter, double limit);

/** For what doesn't depend on the machine's speed, such as an amount of memory. */
void amountAtMost (benchmark::State&, const std::string& counter, double limit);

/** Compares the times of two benchmarks of this program. Make it a global object.

    Where the reference does something that the measured one doesn't, and can't be kept from it, a third benchmark does it twice: the
    difference of both is taken off. */
struct Comparison
{
    Comparison (std::string measured, std::string reference, double largestRatio, std::string referenceWithSurplusTwice = {});
};

} // namespace orva::bench
