#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Lets many threads read or one thread write, without the operating system.

    For a few nanoseconds of work on either side: no allocation, no freeing and no long copy while it is held. A thread
    that writes may read and write again; a thread that reads must not write.
*/
class ReadWriteSpinLock
{
public:
    void enterRead() noexcept
    {
        if (isWriting())
            return;

        for (;;)
        {
            auto seen = state.load (std::memory_order_relaxed);

            if (seen >= 0 && state.compare_exchange_weak (seen, seen + 1, std::memory_order_acquire))
                return;

            pause();
        }
    }

    void exitRead() noexcept
    {
        if (! isWriting())
            state.fetch_sub (1, std::memory_order_release);
    }

    bool tryEnterWrite() noexcept
    {
        if (! isWriting())
        {
            int free = 0;

            if (! state.compare_exchange_strong (free, writing, std::memory_order_acquire))
                return false;

            writer.store (std::this_thread::get_id(), std::memory_order_relaxed);
        }

        ++depth;
        return true;
    }

    void enterWrite() noexcept
    {
        while (! tryEnterWrite())
            pause();
    }

    void exitWrite() noexcept
    {
        if (--depth > 0)
            return;

        writer.store ({}, std::memory_order_relaxed);
        state.store (0, std::memory_order_release);
    }

    struct ScopedRead
    {
        explicit ScopedRead (ReadWriteSpinLock& l) noexcept : lock (l) { lock.enterRead(); }
        ~ScopedRead() { lock.exitRead(); }

        ReadWriteSpinLock& lock;
        JUCE_DECLARE_NON_COPYABLE (ScopedRead)
    };

    struct ScopedWrite
    {
        explicit ScopedWrite (ReadWriteSpinLock& l) noexcept : lock (l) { lock.enterWrite(); }
        ~ScopedWrite() { lock.exitWrite(); }

        ReadWriteSpinLock& lock;
        JUCE_DECLARE_NON_COPYABLE (ScopedWrite)
    };

private:
    static constexpr int writing = -1;

    bool isWriting() const noexcept { return writer.load (std::memory_order_relaxed) == std::this_thread::get_id(); }

    static void pause() noexcept
    {
       #if JUCE_INTEL
        _mm_pause();
       #else
        std::this_thread::yield();
       #endif
    }

    std::atomic<int> state { 0 }; // the number of readers, or `writing`
    std::atomic<std::thread::id> writer {};
    int depth = 0;
};

} // namespace orva
