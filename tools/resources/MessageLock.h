#pragma once

#include <stdexcept>
#include <juce_events/juce_events.h>

/** The message lock, for work that may have a thread of its own. Throws when that is to exit: the message thread may be waiting for just that. */
class MessageLock
{
public:
    MessageLock()
    {
        if (! lock.lockWasGained())
            throw std::runtime_error ("Nobody wants this instance any more");
    }

private:
    const juce::MessageManagerLock lock { juce::Thread::getCurrentThread() };
};
