#pragma once

#include <atomic>
#include <juce_core/juce_core.h>

namespace orva
{

/** Many readers or one writer; waiting threads poll and then yield, and never sleep in the kernel.

    Hold it only while pointers are read or swapped: the audio thread may be a reader. A writer may enter again, also
    as a reader. A reader must not become a writer. */
class SpinReadWriteLock
{
public:
    SpinReadWriteLock() = default;

    class ScopedReadLock
    {
    public:
        explicit ScopedReadLock (const SpinReadWriteLock& l) noexcept : lock (l), entered (l.enterRead()) {}
        ~ScopedReadLock() noexcept    { if (entered) lock.exitRead(); }

    private:
        const SpinReadWriteLock& lock;
        const bool entered;
        JUCE_DECLARE_NON_COPYABLE (ScopedReadLock)
    };

    /** For readers that can do without: enters at once or not at all. */
    class ScopedTryReadLock
    {
    public:
        explicit ScopedTryReadLock (const SpinReadWriteLock& l) noexcept : lock (l), entered (l.tryEnterRead()) {}
        ~ScopedTryReadLock() noexcept     { if (entered) lock.exitRead(); }

        bool isLocked() const noexcept    { return entered; }

    private:
        const SpinReadWriteLock& lock;
        const bool entered;
        JUCE_DECLARE_NON_COPYABLE (ScopedTryReadLock)
    };

    class ScopedWriteLock
    {
    public:
        explicit ScopedWriteLock (const SpinReadWriteLock& l) noexcept : lock (l), entered (l.enterWrite()) {}
        ~ScopedWriteLock() noexcept    { if (entered) lock.exitWrite(); }

    private:
        const SpinReadWriteLock& lock;
        const bool entered;
        JUCE_DECLARE_NON_COPYABLE (ScopedWriteLock)
    };

private:
    static constexpr int writing = -1;

    bool isWrittenByThisThread() const noexcept    { return writer.load() == juce::Thread::getCurrentThreadId(); }

    /** False when this thread is the writer and needs no further entry. */
    bool enterRead() const noexcept
    {
        if (isWrittenByThisThread())
            return false;

        waitUntil (2000, [this] { return tryEnterRead(); });
        return true;
    }

    bool tryEnterRead() const noexcept
    {
        auto n = users.load();
        return n != writing && users.compare_exchange_weak (n, n + 1);
    }

    bool enterWrite() const noexcept
    {
        if (isWrittenByThisThread())
            return false;

        waitUntil (100, [this] { int none = 0; return users.compare_exchange_weak (none, writing); });
        writer = juce::Thread::getCurrentThreadId();
        return true;
    }

    void exitRead() const noexcept     { --users; }
    void exitWrite() const noexcept    { writer = nullptr; users = 0; }

    template <typename Condition>
    static void waitUntil (int numPolls, Condition&& isMet) noexcept
    {
        while (! isMet())
            if (--numPolls < 0)
                juce::Thread::yield();
    }

    mutable std::atomic<int> users { 0 };   // readers, or `writing`
    mutable std::atomic<juce::Thread::ThreadID> writer { nullptr };

    JUCE_DECLARE_NON_COPYABLE (SpinReadWriteLock)
};

} // namespace orva
