#include <doctest/doctest.h>
#include "base/notices/GroupedTimer.h"
#include "tests/support/Messages.h"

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
