#pragma once

#include <mutex>
#include <optional>
#include <juce_events/juce_events.h>

namespace orva
{

/** Keeps the message thread, and its timers, away from an instance that a host makes, restores or destroys on a thread of its own.

    Some hosts let the message thread wait until that is done: nobody would ever get its lock. So this goes on without it after a while, and the
    message thread waits in turn should it wake up meanwhile. */
class InstanceLock
{
public:
    InstanceLock();
    ~InstanceLock();

    /** Message thread, before it handles what has come while it was stuck: timers may be among that. */
    static void letOthersFinish();

private:
    bool lockMessages();

    std::optional<juce::MessageManager::Lock> messages;
    std::unique_lock<std::recursive_mutex> turn;      // without the message lock, other instances could be at work

    JUCE_DECLARE_NON_COPYABLE (InstanceLock)
};

} // namespace orva
