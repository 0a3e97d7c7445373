/*
 * Measures what the controller costs the audio thread: posting a job to the dispatcher, posting
 * one to the sample thread pool, and rendering a block while nothing sounds. Instance is a
 * headless controller with a SilentRoot, whose renderBlock() runs the whileRendering hook.
 * measureOnAudioThread() puts the work into that hook and renders blocks on a thread of its own,
 * so that the work runs inside a block.
 */
#include "benchmarks/support/Limits.h"
#include "core/threads/LockFreeDispatcher.h"
#include "core/threads/SampleThreadPool.h"
#include "tests/core/TestRoot.h"
#include "tests/support/HeadlessInstance.h"

namespace orva::bench
{

/** Plays nothing at all, so that what a block costs is the controller's share. */
struct SilentRoot : public test::TestRoot
{
    using TestRoot::TestRoot;
    void renderBlock (juce::AudioBuffer<float>&, const OrvaEventBuffer&) override    { if (whileRendering != nullptr) whileRendering(); }
};

struct Instance : public test::HeadlessInstance
{
    Instance() : root (setRoot (std::make_unique<SilentRoot> (this)))    { prepareForPlayback (48000.0, 512); }

    /** Measures what the audio thread does inside a block, a hundred times for each of them. */
    template <typename Work>
    void measureOnAudioThread (benchmark::State& state, Work&& work)
    {
        constexpr int workPerBlock = 100;
        juce::int64 ticks = 0;

        root.whileRendering = [&]
        {
            // Subtracting the start and adding the end sums up the time spent in the work alone:
            // -1000 + 1300 adds 300 ticks.
            ticks -= juce::Time::getHighResolutionTicks();

            for (int i = 0; i < workPerBlock; ++i)
                work();

            ticks += juce::Time::getHighResolutionTicks();
        };

        std::thread ([&]
        {
            for (auto _ : state)
            {
                renderBlock (audio, midi);
                // Drops the posted jobs between blocks, outside the counted ticks, so that they do
                // not pile up.
                getLockFreeDispatcher().clearQueueWithoutCalling();
            }
        }).join();

        // The hook refers to locals of this method, so it must not outlive them.
        root.whileRendering = nullptr;

        const auto perCall = "microseconds for one call";
        // Ten iterations are 1000 calls: 2 milliseconds in all make 2 microseconds for one.
        state.counters[perCall] = 1.0e6 * juce::Time::highResolutionTicksToSeconds (ticks) / (double) (state.iterations() * workPerBlock);
        atMost (state, perCall, 1.0);
    }

    SilentRoot& root;
    juce::AudioBuffer<float> audio { 2, 512 };
    juce::MidiBuffer midi;
};

static void postDispatcherJob (benchmark::State& state)
{
    Instance instance;
    int first = 0, second = 0;

    instance.measureOnAudioThread (state, [&]
    {
        instance.getLockFreeDispatcher().callOnMessageThread (&instance.root.module, [&first, &second] (Dispatchable*)
        {
            std::swap (first, second);
            return Dispatchable::Status::OK;
        });
    });
}

static void postSampleLoadingJob (benchmark::State& state)
{
    struct Job : public SampleThreadPool::Job
    {
        Job() : SampleThreadPool::Job ("Nothing") {}
        // Called while the object is still this Job; in the base destructor, runJob() would no
        // longer be the one below.
        ~Job() override           { retire(); }
        Status runJob() override  { return Status::finished; }
    };

    Instance instance;
    // Declared after the instance, so it is destroyed while the pool still exists.
    Job job;
    instance.measureOnAudioThread (state, [&] { instance.getSampleThreadPool().addJob (&job); });
}

static void renderSilence (benchmark::State& state)
{
    Instance instance;

    for (auto _ : state)
    {
        for (int i = 0; i < 4; ++i)
            instance.midi.addEvent (juce::MidiMessage::noteOn (1, 60 + i, 1.0f), 100 * i);

        instance.renderBlock (instance.audio, instance.midi);
    }

    atMost (state, cpuTime, 5.0e-6);
}

BENCHMARK (postDispatcherJob);
BENCHMARK (postSampleLoadingJob);
BENCHMARK (renderSilence);

} // namespace orva::bench
