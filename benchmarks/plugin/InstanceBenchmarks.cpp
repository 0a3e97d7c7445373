#include <chrono>
#include <ctime>
#include <malloc.h>
#include <thread>
#include "benchmarks/plugin/SampleHome.h"
#include "benchmarks/support/Limits.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tools/host/Song.h"

namespace orva::bench
{

/** The start of an instance, for which a host waits when it loads the plug-in. */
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
    amountAtMost (state, "MB", 25.0);
}
BENCHMARK (tenthInstance)->Iterations (1)->Unit (benchmark::kMillisecond);

//==============================================================================
/** The demo piece, block by block, from its beginning again when it has ended. */
class DemoPlayer
{
public:
    DemoPlayer (int blockSize, bool isOffline) : audio (4, blockSize)
    {
        processor->setNonRealtime (isOffline);
        processor->prepareToPlay (sampleRate, blockSize);
        midi.ensureSize (4096);
    }

    /** Returns the seconds that the block has taken. */
    double renderNext()
    {
        const auto blockSize = audio.getNumSamples();
        midi.clear();
        song.addEvents (midi, position, blockSize, sampleRate);
        position = (double) position < song.getLength() * sampleRate ? position + blockSize : 0;
        hasNoteOn = std::any_of (midi.begin(), midi.end(), [] (const auto& event) { return event.getMessage().isNoteOn(); });

        const auto start = juce::Time::getHighResolutionTicks();
        processor->processBlock (audio, midi);
        return juce::Time::highResolutionTicksToSeconds (juce::Time::getHighResolutionTicks() - start);
    }

    static constexpr double sampleRate = 48000.0;
    bool hasNoteOn = false;     // the last block

private:
    const SampleHome home;
    const host::Song song { juce::File (ORVA_DEMO) };
    const std::unique_ptr<FrontendProcessor> processor = createFrontendProcessor();
    juce::AudioBuffer<float> audio;
    juce::MidiBuffer midi;
    juce::int64 position = 0;
};

/** The time that the calling thread has had a processor: whatever other programs take meanwhile doesn't count. */
static double getProcessorSeconds()
{
    timespec time;
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return (double) time.tv_sec + 1.0e-9 * (double) time.tv_nsec;
}

/** All but the slowest of a thousand: other programs interrupt some. */
static double findAlmostWorst (std::vector<double> seconds)
{
    const auto almostWorst = seconds.begin() + (std::ptrdiff_t) (seconds.size() * 999 / 1000);
    std::nth_element (seconds.begin(), almostWorst, seconds.end());
    return *almostWorst;
}

/** As a host exports it; the worst block is what makes a buffer size too small. */
static void playDemo (benchmark::State& state)
{
    const auto blockSize = (int) state.range (0);
    DemoPlayer player (blockSize, true);
    std::vector<double> seconds;

    for (auto _ : state)
    {
        const auto start = getProcessorSeconds();
        player.renderNext();
        seconds.push_back (getProcessorSeconds() - start);
    }

    state.counters["worst block, share of its time"] = findAlmostWorst (seconds) * DemoPlayer::sampleRate / blockSize;
    countAudio (state, blockSize, DemoPlayer::sampleRate);

    if (blockSize != 128)
        return;

    atLeast (state, realTime, 45.0);
    atMost (state, "worst block, share of its time", 0.3);
}
BENCHMARK (playDemo)->Arg (64)->Arg (128)->Iterations (20000)->Unit (benchmark::kMicrosecond);

/** As a musician hears it: between two blocks the processor does other things, and the samples come from their thread. */
static void playLive (benchmark::State& state)
{
    constexpr int blockSize = 64;
    DemoPlayer player (blockSize, false);
    std::vector<double> withNotes, others;
    auto next = std::chrono::steady_clock::now();

    for (auto _ : state)
    {
        std::this_thread::sleep_until (next += std::chrono::microseconds (1000000 * blockSize / (int) DemoPlayer::sampleRate));
        const auto seconds = player.renderNext();
        (player.hasNoteOn ? withNotes : others).push_back (seconds);
    }

    const auto getMedian = [] (std::vector<double>& values)
    {
        const auto middle = values.begin() + (std::ptrdiff_t) values.size() / 2;
        std::nth_element (values.begin(), middle, values.end());
        return values.empty() ? 0.0 : *middle * 1.0e6;
    };

    state.counters["us"] = getMedian (others);
    state.counters["us more with a note-on"] = getMedian (withNotes) - getMedian (others);
    others.insert (others.end(), withNotes.begin(), withNotes.end());
    state.counters["us of the worst block"] = findAlmostWorst (others) * 1.0e6;
}
BENCHMARK (playLive)->Iterations (6000)->Unit (benchmark::kMicrosecond);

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

const Comparison silence ("silentInstance", "playDemo/128", 0.25);

} // namespace orva::bench
