#include <malloc.h>
#include "benchmarks/plugin/SampleHome.h"
#include "benchmarks/support/Limits.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tools/host/Song.h"

namespace orva::bench
{

/** What a host waits for when it loads the plug-in. */
static void createInstance (benchmark::State& state)
{
    const SampleHome home;

    for (auto _ : state)
        createFrontendProcessor()->prepareToPlay (48000.0, 512);

    atMost (state, cpuTime, 0.1);
}
BENCHMARK (createInstance)->Unit (benchmark::kMillisecond);

static double getMegabytes()
{
    malloc_trim (0);
    const auto pages = juce::StringArray::fromTokens (juce::File ("/proc/self/statm").loadFileAsString(), false)[1].getDoubleValue();
    return pages * juce::SystemStats::getPageSize() / (1024.0 * 1024.0);
}

/** Orchestras of users have many. */
static void tenthInstance (benchmark::State& state)
{
    const SampleHome home;
    std::vector<std::unique_ptr<FrontendProcessor>> instances;

    const auto add = [&]
    {
        instances.push_back (createFrontendProcessor());
        instances.back()->prepareToPlay (48000.0, 512);
    };

    for (int i = 0; i < 9; ++i)
        add();

    const auto before = getMegabytes();

    for (auto _ : state)
        add();

    state.counters["MB"] = getMegabytes() - before;
    atMost (state, "MB", 25.0);
}
BENCHMARK (tenthInstance)->Iterations (1)->Unit (benchmark::kMillisecond);

//==============================================================================
/** The demo piece as a host plays it; the worst block is what makes a buffer size too small. */
static void playDemo (benchmark::State& state)
{
    constexpr int blockSize = 128;
    constexpr double sampleRate = 48000.0;

    const SampleHome home;
    const host::Song song { juce::File (ORVA_DEMO) };
    const auto processor = createFrontendProcessor();
    processor->setNonRealtime (true);
    processor->prepareToPlay (sampleRate, blockSize);

    juce::AudioBuffer<float> audio (4, blockSize);
    juce::MidiBuffer midi;
    midi.ensureSize (4096);
    juce::int64 position = 0;
    std::vector<double> seconds;

    for (auto _ : state)
    {
        midi.clear();
        song.addEvents (midi, position, blockSize, sampleRate);
        position = (double) position < song.getLength() * sampleRate ? position + blockSize : 0;

        const auto start = juce::Time::getHighResolutionTicks();
        processor->processBlock (audio, midi);
        seconds.push_back (juce::Time::highResolutionTicksToSeconds (juce::Time::getHighResolutionTicks() - start));
    }

    // Not the very worst: other programs interrupt some.
    const auto almostWorst = seconds.begin() + (std::ptrdiff_t) (seconds.size() * 999 / 1000);
    std::nth_element (seconds.begin(), almostWorst, seconds.end());
    state.counters["worst block, share of its time"] = *almostWorst * sampleRate / blockSize;

    countAudio (state, blockSize, sampleRate);
    atLeast (state, realTime, 45.0);
    atMost (state, "worst block, share of its time", 0.3);
}
BENCHMARK (playDemo)->Iterations (20000)->Unit (benchmark::kMicrosecond);

/** Most instances of a project are silent most of the time. */
static void silentInstance (benchmark::State& state)
{
    constexpr int blockSize = 128;
    const SampleHome home;
    const auto processor = createFrontendProcessor();
    processor->prepareToPlay (48000.0, blockSize);
    juce::AudioBuffer<float> audio (4, blockSize);
    juce::MidiBuffer midi;

    for (int i = 0; i < 2000; ++i)
        processor->processBlock (audio, midi);

    for (auto _ : state)
        processor->processBlock (audio, midi);

    countAudio (state, blockSize, 48000.0);
    atLeast (state, realTime, 300.0);
}
BENCHMARK (silentInstance)->Unit (benchmark::kMicrosecond);

} // namespace orva::bench
