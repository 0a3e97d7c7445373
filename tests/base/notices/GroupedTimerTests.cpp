#include <doctest/doctest.h>
#include "base/notices/GroupedTimer.h"
#include "tests/support/Messages.h"

#include <thread>

using namespace orva;

TEST_CASE ("Timers of one interval run together, and may come and go in their callbacks")
{
    struct Timer : GroupedTimer
    {
        void timerCallback() override
        {
            ++numCalls;

            if (onTimer != nullptr)
                onTimer();
        }

        std::function<void()> onTimer;
        int numCalls = 0;
    };

    Timer first, last;
    auto deleted = std::make_unique<Timer>();
    first.onTimer = [&] { last.stopTimer(); };
    last.onTimer = [&] { deleted = nullptr; };

    for (auto* timer : { &last, deleted.get(), &first })
        timer->startTimer (10);

    CHECK (test::waitUntil ([&] { return first.numCalls > 3; }));
    CHECK (deleted == nullptr);
    CHECK (last.numCalls == 1);
    CHECK_FALSE (last.isTimerRunning());

    first.stopTimer();
    last.startTimer (10);
    CHECK (test::waitUntil ([&] { return last.numCalls > 3; }));
}

TEST_CASE ("Timers of several intervals start on any thread, also when the last one has long gone")
{
    struct Timer : GroupedTimer
    {
        void timerCallback() override       { ++numCalls; }
        int numCalls = 0;
    };

    for (int i = 0; i < 3; ++i)
    {
        Timer slow, quick;
        std::thread ([&] { slow.startTimer (40); quick.startTimer (4); }).join();
        CHECK (test::waitUntil ([&] { return slow.numCalls >= 5; }));

        // A busy machine may lose rounds, but none comes too early.
        CHECK (quick.numCalls > slow.numCalls);
        CHECK (quick.numCalls <= 10 * (slow.numCalls + 1));
    }
}

TEST_CASE ("Many timers start and stop at random, also in their callbacks")
{
    struct Timer : GroupedTimer
    {
        void timerCallback() override       { ++numCalls; onTimer(); }
        std::function<void()> onTimer;
        int numCalls = 0;
    };

    std::array<Timer, 60> timers;
    juce::Random random (1);
    int numRounds = 0;

    const auto switchSome = [&]
    {
        for (int i = 0; i < 10; ++i)
            if (auto& timer = timers[static_cast<size_t> (random.nextInt (60))]; random.nextInt (3) == 0)
                timer.startTimer (2);
            else
                timer.stopTimer();
    };

    for (auto& timer : timers)
        timer.onTimer = [&] { if (random.nextInt (10) == 0) switchSome(); };

    Timer clock;
    clock.onTimer = [&] { ++numRounds; switchSome(); };
    clock.startTimer (2);
    CHECK (test::waitUntil ([&] { return numRounds > 100; }));

    for (auto& timer : timers)
    {
        timer.onTimer = [] {};
        timer.numCalls = 0;
    }

    clock.onTimer = [&] { ++numRounds; };
    numRounds = 0;
    CHECK (test::waitUntil ([&] { return numRounds > 3; }));

    for (auto& timer : timers)
        CHECK ((timer.numCalls > 0) == timer.isTimerRunning());
}

TEST_CASE ("Two threads may start and stop a timer")
{
    struct Timer : GroupedTimer
    {
        void timerCallback() override       { ++numCalls; }
        int numCalls = 0;
    };

    Timer neighbour;
    neighbour.startTimer (3);

    for (int i = 0; i < 20; ++i)
    {
        Timer timer;

        const auto startAndStop = [&]
        {
            for (int n = 0; n < 2000; ++n)
            {
                timer.startTimer (3);
                timer.stopTimer();
            }
        };

        std::thread other (startAndStop);
        startAndStop();
        other.join();
    }

    neighbour.numCalls = 0;
    CHECK (test::waitUntil ([&] { return neighbour.numCalls > 3; }));
}
