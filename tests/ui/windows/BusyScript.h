#pragma once

#include <atomic>
#include <thread>
#include "core/threads/LockHelpers.h"

namespace orva::test
{

/** A script that keeps all others of its instance waiting, half of the time. */
class BusyScript
{
public:
    explicit BusyScript (MainController& controller) : thread ([this, &controller] { run (controller); }) {}

    ~BusyScript()
    {
        isDone = true;
        thread.join();
    }

private:
    void run (MainController& controller)
    {
        constexpr int milliseconds = 10;

        for (; ! isDone; juce::Thread::sleep (milliseconds))
        {
            const LockHelpers::SafeLock lock (&controller, LockHelpers::Type::ScriptLock);
            juce::Thread::sleep (milliseconds);
        }
    }

    std::atomic<bool> isDone { false };
    std::thread thread;
};

} // namespace orva::test
