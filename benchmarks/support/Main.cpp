/*
 * Runs the benchmarks with JUCE initialised throughout, and returns 2 for unknown arguments, else
 * the result of runBenchmarks.
 */
#include "benchmarks/support/Limits.h"

#include <juce_events/juce_events.h>

namespace orva::bench
{
int runBenchmarks();
}

int main (int argc, char** argv)
{
    juce::ScopedJuceInitialiser_GUI juce;
    benchmark::Initialize (&argc, argv);

    if (benchmark::ReportUnrecognizedArguments (argc, argv))
        return 2;

    return orva::bench::runBenchmarks();
}
