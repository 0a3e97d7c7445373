#pragma once

#include <juce_events/juce_events.h>

namespace orva
{

/** Like juce::Timer, but all timers of the same interval run in one go: a hundred of them wake the process no more often than one.
    The first call may come sooner than an interval after the start. For a delay take juce::Timer.

    Callbacks run on the message thread. Stop the timer, or hold the message lock, before a derived class dies on another thread. */
class GroupedTimer
{
public:
    GroupedTimer();
    virtual ~GroupedTimer();

    void startTimer (int milliseconds);
    void stopTimer();
    bool isTimerRunning() const noexcept        { return interval > 0; }

    virtual void timerCallback() = 0;

private:
    class Clock;

    const std::shared_ptr<Clock> clock;     // of the whole process
    std::atomic<int> interval { 0 };
    size_t place = 0;                       // the clock's, among those of the same interval

    JUCE_DECLARE_NON_COPYABLE (GroupedTimer)
};

} // namespace orva
