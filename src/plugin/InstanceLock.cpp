#include "plugin/InstanceLock.h"

#include <atomic>
#include <thread>

namespace orva
{

static std::recursive_timed_mutex turns;

/** The message thread has done nothing since somebody waited for it in vain. A host that opens many tracks waits only once. */
static std::atomic<bool> isMessageThreadStuck { false };

InstanceLock::InstanceLock()
{
    for (;;)
    {
        const auto hasMessages = lockMessages();

        // The thread sanitizer doesn't know waits by the steady clock.
        turn = std::unique_lock (turns, std::chrono::system_clock::now() + std::chrono::seconds (10));

        if (hasMessages || isMessageThreadStuck)
            return;

        turn = {};      // it has woken up
    }
}

/** False when the message thread does nothing for half a second, without one of our instances being the reason. */
bool InstanceLock::lockMessages()
{
    messages.emplace();

    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        return messages->tryEnter();

    if (isMessageThreadStuck)
        return false;

    juce::WaitableEvent isDecided;

    std::thread patience ([&]
    {
        for (int numSteps = 0; numSteps < 10; ++numSteps)
        {
            if (isDecided.wait (50))
                return;

            if (const std::unique_lock isNobodyAtWork (turns, std::try_to_lock); ! isNobodyAtWork)
                numSteps = 0;
        }

        messages->abort();
    });

    const auto isLocked = messages->tryEnter();
    isDecided.signal();
    patience.join();

    if (! isLocked && ! isMessageThreadStuck.exchange (true))
        juce::MessageManager::callAsync ([]
        {
            isMessageThreadStuck = false;
            const std::scoped_lock waitForOthers (turns);
        });

    return isLocked;
}

} // namespace orva
