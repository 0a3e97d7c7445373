// What the open editor costs. Everything is drawn, but to memory.

#include <ctime>
#include <poll.h>
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#include "benchmarks/support/Limits.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tests/support/OffscreenWindow.h"

namespace orva::bench
{

static void openEditor (benchmark::State& state)
{
    const auto processor = createFrontendProcessor();

    for (auto _ : state)
    {
        const std::unique_ptr<juce::AudioProcessorEditor> editor (processor->createEditor());
        test::OffscreenWindow window (*editor);
        benchmark::DoNotOptimize (window.takePicture (2.0f));
    }

    atMost (state, cpuTime, 0.3);
}
BENCHMARK (openEditor)->Unit (benchmark::kMillisecond);

/** Waits for messages and timers as a host does: JUCE's own loop for tests polls, which costs more than the editor. */
static void runMessages (int milliseconds)
{
    std::vector<pollfd> files;

    for (const auto fd : juce::LinuxEventLoopInternal::getRegisteredFds())
        files.push_back ({ fd, POLLIN, 0 });

    const auto end = juce::Time::getMillisecondCounter() + (juce::uint32) milliseconds;

    for (auto now = juce::Time::getMillisecondCounter(); now < end; now = juce::Time::getMillisecondCounter())
        if (poll (files.data(), files.size(), (int) (end - now)) > 0)
            for (const auto& file : files)
                if (file.revents != 0)
                    juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (file.fd);
}

/** Draws what asks for it, as a window does. */
static void runEditor (test::OffscreenWindow& window, int milliseconds)
{
    constexpr int frame = 20;

    for (int time = 0; time < milliseconds; time += frame)
    {
        runMessages (frame);

        if (const auto area = window.takeRepaintedArea().getBounds(); ! area.isEmpty())
            window.createComponentSnapshot (area);
    }
}

static void idleEditor (benchmark::State& state)
{
    constexpr int milliseconds = 1000;
    const auto processor = createFrontendProcessor();
    const std::unique_ptr<juce::AudioProcessorEditor> editor (processor->createEditor());
    test::OffscreenWindow window (*editor);
    runEditor (window, milliseconds);

    std::clock_t used = 0;

    for (auto _ : state)
    {
        const auto start = std::clock();
        runEditor (window, milliseconds);
        used += std::clock() - start;
    }

    state.counters["share of a core"] = (double) used / CLOCKS_PER_SEC / (0.001 * milliseconds * (double) state.iterations());
    atMost (state, "share of a core", 0.01);
}
BENCHMARK (idleEditor)->Iterations (5)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
