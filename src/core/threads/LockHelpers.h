#pragma once

#include <mutex>
#include <juce_core/juce_core.h>

namespace orva
{

class MainController;

/** The locks of an instance and the order in which they are taken. */
struct LockHelpers
{
    /** Not JUCE's, which gives itself to the longest waiter when it is left. Until that one wakes up nobody has it, and on a busy machine
        the audio thread would find it taken for many blocks. */
    using Mutex = std::recursive_mutex;

    /** In rank order. A thread takes them upwards only, and never the sample and the iterator lock together. */
    enum class Type
    {
        MessageLock,    ///< stands for the message thread; never taken here
        ScriptLock,     ///< one script task at a time
        SampleLock,     ///< sample maps and sounds
        IteratorLock,   ///< the module tree, while it is walked or changed
        AudioLock,      ///< what the block step reads; hold it for pointer swaps only
        TreeLock,       ///< each signal graph has one, and a
        NetworkLock     ///< see NetworkLocks.h; never taken here
    };

    /** Thrown when a lock is asked for against its rank: an error in the caller. */
    struct BadLockException
    {
        Type requested;
    };

    /** Takes one of the locks while in scope; a thread that has it already goes straight on. */
    class SafeLock
    {
    public:
        /** @throws BadLockException. Without `useRealLock` it does nothing at all. */
        SafeLock (MainController*, Type, bool useRealLock = true);
        ~SafeLock() noexcept;

        bool holdsLock() const noexcept    { return mutex != nullptr; }

    private:
        MainController* const mainController;
        const Type type;
        Mutex* mutex = nullptr;

        JUCE_DECLARE_NON_COPYABLE (SafeLock)
    };

    /** Takes the lock if it is free within that time: the audio lock for the audio thread, or the script lock for work that can't wait
        for a compilation, such as drawing. */
    class TryLock
    {
    public:
        TryLock (MainController&, Type, double seconds = 0.0) noexcept;
        ~TryLock() noexcept;

        bool isLocked() const noexcept     { return locked; }

    private:
        MainController& controller;
        const Type type;
        Mutex& mutex;
        const bool locked;
        juce::Thread::ThreadID previousHolder = nullptr;

        JUCE_DECLARE_NON_COPYABLE (TryLock)
    };

    static bool isLockedBySameThread (const MainController*, Type) noexcept;

    /** Whether the thread may ask for the lock, with what it holds already. */
    static bool canTake (const MainController*, Type) noexcept;

private:
    static Mutex& getMutex (MainController&, Type);
    static juce::Thread::ThreadID setHolder (MainController&, Type, juce::Thread::ThreadID) noexcept;
};

} // namespace orva
