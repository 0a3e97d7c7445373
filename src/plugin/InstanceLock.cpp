#include "plugin/InstanceLock.h"

#include <atomic>
#include <thread>
#include "base/threads/TryToLock.h"

namespace orva
{

static std::recursive_mutex turns;

/** The message thread has done nothing since somebody waited for it in vain. A host that opens many tracks waits only once. */
static std::atomic<bool> isMessageThreadStuck { false };

/** Threads that make, restore or destroy an instance, and don't wait for their turn any more. */
static std::atomic<int> numAtWork { 0 };

/** Of this thread. The message thread may wait for the outer one already, so an inner one mustn't wait for it. */
static thread_local int numLocks = 0;

InstanceLock::InstanceLock()
{
    if (numLocks++ > 0)
        return;

    for (;;)
    {
        const auto hasMessages = lockMessages();

        if (tryToLock (turns, 10.0))
            turn = std::unique_lock (turns, std::adopt_lock);

        if (hasMessages || isMessageThreadStuck)
        {
            ++numAtWork;
            return;
        }

        turn = {};      // it has woken up
    }
}

InstanceLock::~InstanceLock()
{
    if (--numLocks == 0)
        --numAtWork;
}

void InstanceLock::letOthersFinish()
{
    if (isMessageThreadStuck.exchange (false))
        const std::scoped_lock wait (turns);
}

/** False when the message thread doesn't answer for two seconds, and not because of another instance. A host may also just be busy: it shouldn't
    wake up while timers find a half-built instance. */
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
        constexpr int step = 50;

        for (int waited = 0; waited < 2000; waited += step)
        {
            if (isDecided.wait (step))
                return;

            // Another thread has waited in vain.
            if (isMessageThreadStuck)
                break;

            if (numAtWork > 0)
                waited = 0;
        }

        messages->abort();
    });

    const auto isLocked = messages->tryEnter();
    isDecided.signal();
    patience.join();

    if (isLocked || isMessageThreadStuck.exchange (true))
        return isLocked;

    // The message may also be deleted unread, when the last instance goes.
    struct Answer { ~Answer()   { isMessageThreadStuck = false; } };

    const auto isPosted = juce::MessageManager::callAsync ([answer = std::make_shared<Answer>()] { letOthersFinish(); });
    return ! isPosted;      // without a message thread there is nobody to keep away
}

} // namespace orva
