#pragma once

#include <juce_events/juce_events.h>

namespace orva
{

/** Calls a function once on the message thread after a delay, then deletes itself: `new DelayedFunctionCaller (f, 200);` */
class DelayedFunctionCaller : private juce::Timer
{
public:
    DelayedFunctionCaller (std::function<void()> functionToCall, int delayMilliseconds) : function (std::move (functionToCall))
    {
        startTimer (delayMilliseconds);
    }

private:
    void timerCallback() override
    {
        stopTimer();
        const std::unique_ptr<DelayedFunctionCaller> self (this);

        if (function)
            function();
    }

    std::function<void()> function;
};

} // namespace orva
