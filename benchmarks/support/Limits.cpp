/*
 * Collects the limits that benchmarks state, runs the benchmarks and judges the results. A limit
 * is stored as a counter of its benchmark whose name ends in a mark, and a Comparison goes into a
 * global list. As runs finish, LimitReporter keeps the best value of each counter, limits
 * included, and measures the speed of the machine. When all have run, printLimits adjusts the
 * limits to that speed and checks them and the comparisons, and runBenchmarks turns the outcome
 * into an exit code.
 */
#include "benchmarks/support/Limits.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <map>
#include <tuple>
#include <vector>

namespace orva::bench
{

namespace
{
// A limit travels as one more counter, named after the one that it limits.
const std::string leastMark = " >=", mostMark = " <=", amountMark = " <= everywhere";

struct ComparedPair
{
    std::string measured, reference;
    double largestRatio;
    std::string surplusTwice;
};

std::vector<ComparedPair>& getComparisons()
{
    // Created on first use, because Comparison objects in other files are constructed before main,
    // in no fixed order between files.
    static std::vector<ComparedPair> comparisons;
    return comparisons;
}
}

void countAudio (benchmark::State& state, int samplesPerIteration, double sampleRate)
{
    // The library multiplies by the iterations and divides by the time. A block of 512 samples at
    // 44100 Hz lasts 11.6 ms, so rendering it in 0.1 ms gives 116.
    state.counters[realTime] = benchmark::Counter (samplesPerIteration / sampleRate, benchmark::Counter::kIsIterationInvariantRate);
}

void atLeast (benchmark::State& state, const std::string& counter, double limit)
{
    state.counters[counter + leastMark] = limit;
}

void atMost (benchmark::State& state, const std::string& counter, double limit)
{
    state.counters[counter + mostMark] = limit;
}

void amountAtMost (benchmark::State& state, const std::string& counter, double limit)
{
    state.counters[counter + amountMark] = limit;
}

Comparison::Comparison (std::string measured, std::string reference, double largestRatio, std::string surplusTwice)
{
    // Keeps only the names, as the times don't exist yet. printLimits looks them up after all
    // runs.
    getComparisons().push_back ({ std::move (measured), std::move (reference), largestRatio, std::move (surplusTwice) });
}

namespace
{
/** Seconds for some work of all kinds, which never changes. */
double measureMachine()
{
    // Processor time, so waiting while other processes run doesn't count.
    const auto start = std::clock();
    std::map<std::string, double> values;
    std::uint32_t number = 1;

    for (int i = 0; i < 10000; ++i)
    {
        // Unsigned arithmetic wraps around, so the same 10,000 keys come in the same order each
        // time.
        number = number * 1664525u + 1013904223u;
        values[std::to_string (number)] = std::sqrt (number);
    }

    benchmark::DoNotOptimize (values);
    return static_cast<double> (std::clock() - start) / CLOCKS_PER_SEC;
}

/** Prints what the benchmark library prints, and keeps the best of each value. */
class LimitReporter : public benchmark::ConsoleReporter
{
public:
    LimitReporter() : ConsoleReporter (OO_Tabular) {}

    /** Returns the number of missed limits. */
    int printLimits()
    {
        constexpr double usualSeconds = 0.0022;
        // If the work takes 0.0044 s, slowness is 2: a limit of 2 ms becomes 4 ms and "at least 50
        // times" becomes 25, while limits on amounts stay as they are.
        const auto slowness = secondsOfMachine / usualSeconds;
        std::printf ("Limits of time are multiplied by %.2f: this machine takes so many times as long as the usual one\n", slowness);

        for (auto& [benchmark, values] : results)
            for (auto& [name, limit] : values)
                for (const auto& [mark, factor] : { std::pair (leastMark, 1.0 / slowness), { mostMark, slowness }, { amountMark, 1.0 } })
                    if (name.ends_with (mark))
                        print (benchmark, name.substr (0, name.size() - mark.size()), limit * factor, mark == leastMark);

        for (auto& [measured, reference, largestRatio, surplusTwice] : getComparisons())
        {
            // Without a third benchmark the divisor below is 2r - r = r. With one, a reference of
            // 10 that becomes 12 with the surplus done twice counts as 2 * 10 - 12 = 8.
            const auto& other = surplusTwice.empty() ? reference : surplusTwice;

            // Skips pairs that didn't run completely, for instance because of a filter. Ratios
            // aren't scaled, as both times come from the same machine.
            if (results.contains (measured) && results.contains (reference) && results.contains (other))
                printLine (measured + " against " + reference, results[measured][cpuTime] / (2.0 * results[reference][cpuTime] - results[other][cpuTime]), largestRatio, false);
        }

        return missed;
    }

private:
    void ReportRuns (const std::vector<Run>& runs) override
    {
        // Measured again at each report, and the smallest value wins, since a disturbance can only
        // make it longer.
        secondsOfMachine = std::min (secondsOfMachine, measureMachine());

        for (auto& run : runs)
            if (run.run_type == Run::RT_Iteration)
                keepBest (run);

        // Of repetitions, the median says enough, unless one has failed.
        auto shown = runs;
        std::erase_if (shown, [] (auto& run) { return run.repetitions > 1 && run.aggregate_name != "median" && ! run.error_occurred; });

        // Limits are hidden from the table only in this copy; keepBest has already stored them
        // from the original runs.
        for (auto& run : shown)
            std::erase_if (run.counters, [] (auto& counter) { return isLimit (counter.first); });

        ConsoleReporter::ReportRuns (shown);
    }

    static bool isLimit (const std::string& name)
    {
        return name.ends_with (leastMark) || name.ends_with (mostMark) || name.ends_with (amountMark);
    }

    void keepBest (const Run& run)
    {
        failed |= run.error_occurred;

        if (run.error_occurred)
            return;     // its time means nothing

        // Without how often and how long it ran
        const auto& [function, args] = std::tie (run.run_name.function_name, run.run_name.args);
        auto& best = results[args.empty() ? function : function + "/" + args];

        const auto keep = [&] (const std::string& name, double value, bool largest)
        {
            // emplace leaves an existing value alone, so isNew tells whether there is something to
            // compare with.
            const auto [place, isNew] = best.emplace (name, value);

            if (! isNew)
                place->second = largest ? std::max (place->second, value) : std::min (place->second, value);
        };

        // Seconds for one iteration. The maximum avoids a division by zero.
        keep (cpuTime, run.cpu_accumulated_time / static_cast<double> (std::max<benchmark::IterationCount> (1, run.iterations)), false);

        // The best is the largest value if the benchmark set a lower limit for this counter, else
        // the smallest. Limits pass through here too.
        for (auto& [name, counter] : run.counters)
            keep (name, counter.value, run.counters.contains (name + leastMark));
    }

    void print (const std::string& benchmark, const std::string& counter, double limit, bool least)
    {
        const auto value = results[benchmark].find (counter);

        // A limit on a counter that the benchmark didn't set, such as a misspelt one, counts as
        // missed rather than being passed over.
        if (value == results[benchmark].end())
        {
            std::printf ("MISSED  %s has no counter \"%s\"\n", benchmark.c_str(), counter.c_str());
            ++missed;
            return;
        }

        printLine (benchmark + ", " + counter, value->second, limit, least);
    }

    void printLine (const std::string& what, double value, double limit, bool least)
    {
        // A value that is not a number fails both comparisons and so counts as missed.
        const bool reached = least ? value >= limit : value <= limit;
        std::printf ("%-7s %-60s %12.4g  %s %.4g\n", reached ? "ok" : "MISSED", what.c_str(), value, least ? ">=" : "<=", limit);
        missed += reached ? 0 : 1;
    }

public:
    bool failed = false;

private:
    std::map<std::string, std::map<std::string, double>> results;
    double secondsOfMachine = 1.0;
    int missed = 0;
};
}

int runBenchmarks()
{
    LimitReporter reporter;
    benchmark::RunSpecifiedBenchmarks (&reporter);

    std::printf ("\n");
    // printLimits is called first, so the limits are printed even if a benchmark has failed.
    return reporter.printLimits() > 0 || reporter.failed ? 1 : 0;
}

} // namespace orva::bench
