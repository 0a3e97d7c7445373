#pragma once

#include <ctime>
#include <poll.h>
#include <sys/resource.h>
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#include "benchmarks/support/Limits.h"
#include "tests/support/OffscreenWindow.h"

namespace orva::bench
{

/** Waits for messages and timers as a host does: JUCE's own loop for tests polls, which costs more than an editor. */
inline void runMessages (int milliseconds)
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

/** How often a thread of the process went to sleep so far, and so woke up. */
inline long countSleeps()
{
    rusage usage {};
    getrusage (RUSAGE_SELF, &usage);
    return usage.ru_nvcsw;
}

/** Keeps a window open and draws what asks for it. Measures the "share of a core" that this takes.

    @param beforeFrame      called every 20 ms, for what would come from the audio thread */
inline void runWindow (benchmark::State& state, test::OffscreenWindow& window, double largestShare, const std::function<void()>& beforeFrame = [] {})
{
    constexpr int frame = 20, milliseconds = 1000;
    const juce::Image screen (juce::Image::ARGB, window.getWidth(), window.getHeight(), true);

    const auto run = [&]
    {
        const auto start = std::clock();

        for (int time = 0; time < milliseconds; time += frame)
        {
            beforeFrame();
            runMessages (frame);

            if (const auto areas = window.takeRepaintedArea(); ! areas.isEmpty())
            {
                juce::Graphics g (screen);

                if (g.getInternalContext().clipToRectangleList (areas))
                    window.paintEntireComponent (g, true);
            }
        }

        return std::clock() - start;
    };

    run();      // until all is drawn once
    std::clock_t used = 0;
    const auto sleepsBefore = countSleeps();

    for (auto _ : state)
        used += run();

    state.counters["share of a core"] = (double) used / CLOCKS_PER_SEC / (0.001 * milliseconds * (double) state.iterations());
    state.counters["wake-ups per second"] = (double) (countSleeps() - sleepsBefore) / (0.001 * milliseconds * (double) state.iterations());
    atMost (state, "share of a core", largestShare);
    amountAtMost (state, "wake-ups per second", 150.0);     // 50 of them are the frames above
}

} // namespace orva::bench
