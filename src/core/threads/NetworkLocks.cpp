#include "core/threads/NetworkLocks.h"
#include "core/threads/LockHelpers.h"

namespace orva
{

/** How many locks of graphs the thread holds. The audio thread counts too, so its first look at them must not allocate: hence the
    model, which gives them their place when the thread starts. */
[[gnu::tls_model ("initial-exec")]] static thread_local int numTreeLocks = 0, numNetworkLocks = 0;

bool holdsNetworkLocks() noexcept    { return numTreeLocks + numNetworkLocks > 0; }

//==============================================================================
void TreeLock::enter()
{
    if (! isHeldByThisThread())
    {
        if (numNetworkLocks > 0)
            throw LockHelpers::BadLockException { LockHelpers::Type::TreeLock };

        mutex.enter();
        holder = juce::Thread::getCurrentThreadId();
        ++numTreeLocks;
    }

    ++depth;
}

void TreeLock::exit() noexcept
{
    if (--depth == 0)
    {
        --numTreeLocks;
        holder = nullptr;
        mutex.exit();
    }
}

//==============================================================================
NetworkLock::NetworkLock() noexcept
{
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init (&attributes);
    pthread_mutexattr_setprotocol (&attributes, PTHREAD_PRIO_INHERIT);
    pthread_mutex_init (&mutex, &attributes);
    pthread_mutexattr_destroy (&attributes);
}

void NetworkLock::enter() const noexcept
{
    if (const auto thisThread = reinterpret_cast<juce::Thread::ThreadID> (pthread_self()); holder != thisThread)
    {
        if (pthread_mutex_trylock (&mutex) != 0)
            pthread_mutex_lock (&mutex);

        holder = thisThread;
        ++numNetworkLocks;
    }

    ++depth;
}

void NetworkLock::exit() const noexcept
{
    if (--depth == 0)
    {
        --numNetworkLocks;
        holder = nullptr;
        pthread_mutex_unlock (&mutex);
    }
}

} // namespace orva
