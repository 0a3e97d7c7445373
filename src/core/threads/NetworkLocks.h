#pragma once

#include <pthread.h>

#include "base/threads/Relaxed.h"
#include "base/trees/ValueTreeListeners.h"

/*  A signal graph has two locks of its own. They rank behind those of the instance, the tree lock first: a thread that holds one of
    them gets no lock of the instance any more (see LockHelpers). */
namespace orva
{

/** Held by whoever reads or changes the value tree of a graph, makes its nodes or prepares them. The audio thread takes it only
    while a host renders offline. */
class TreeLock : public valuetree::Guard
{
public:
    /** @throws LockHelpers::BadLockException when the thread holds a network lock. */
    void enter() override;
    void exit() noexcept override;

    bool isHeldByThisThread() const noexcept    { return holder == juce::Thread::getCurrentThreadId(); }

private:
    juce::CriticalSection mutex;
    Relaxed<juce::Thread::ThreadID> holder { nullptr };
    int depth = 0;
};

/** Held while a graph renders a block. Others take it to swap pointers and to set parameters, never for longer than that.

    The same as a juce::CriticalSection, which lends its holder the priority of those who wait, with fewer calls: a small graph takes
    no more than 200 ns for a block. */
class NetworkLock
{
public:
    NetworkLock() noexcept;
    ~NetworkLock() noexcept                     { pthread_mutex_destroy (&mutex); }

    void enter() const noexcept;
    void exit() const noexcept;

    bool isHeldByThisThread() const noexcept    { return holder == juce::Thread::getCurrentThreadId(); }

    using ScopedLockType = juce::GenericScopedLock<NetworkLock>;

private:
    mutable pthread_mutex_t mutex;
    mutable Relaxed<juce::Thread::ThreadID> holder { nullptr };
    mutable int depth = 0;

    JUCE_DECLARE_NON_COPYABLE (NetworkLock)
};

/** Whether the calling thread holds the lock of any graph. */
bool holdsNetworkLocks() noexcept;

} // namespace orva
