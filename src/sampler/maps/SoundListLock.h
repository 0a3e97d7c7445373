#pragma once

#include <atomic>
#include <juce_core/juce_core.h>

namespace orva
{

/** Lets any number of threads walk a sampler's sounds, the audio thread among them, and one at a time replace them.
    Readers never wait: they see no sounds while another thread is writing. */
class SoundListLock
{
public:
    SoundListLock() = default;

    class ScopedReader
    {
    public:
        explicit ScopedReader (SoundListLock& l) noexcept : lock (l), entered (l.tryEnter()) {}
        ~ScopedReader() noexcept               { if (entered) --lock.numReaders; }

        bool canRead() const noexcept          { return entered; }

    private:
        SoundListLock& lock;
        const bool entered;
        JUCE_DECLARE_NON_COPYABLE (ScopedReader)
    };

    /** Waits for readers and other writers. A writer may enter again, and read; a reader must not become a writer.
        Take the sample lock first. */
    class ScopedWriter
    {
    public:
        explicit ScopedWriter (SoundListLock& l) noexcept : lock (l), entered (l.enterWriter()) {}
        ~ScopedWriter() noexcept               { if (entered) lock.writer = nullptr; }

    private:
        SoundListLock& lock;
        const bool entered;
        JUCE_DECLARE_NON_COPYABLE (ScopedWriter)
    };

private:
    bool isClosedForThisThread() const noexcept
    {
        const auto current = writer.load();
        return current != nullptr && current != juce::Thread::getCurrentThreadId();
    }

    /** A reader first counts itself in and then looks for a writer; a writer does it the other way round. */
    bool tryEnter() noexcept
    {
        ++numReaders;

        if (! isClosedForThisThread())
            return true;

        --numReaders;
        return false;
    }

    bool enterWriter() noexcept
    {
        const auto thisThread = juce::Thread::getCurrentThreadId();

        if (writer.load() == thisThread)
            return false;

        for (juce::Thread::ThreadID none = nullptr; ! writer.compare_exchange_weak (none, thisThread); none = nullptr)
            juce::Thread::yield();

        while (numReaders > 0)
            juce::Thread::yield();

        return true;
    }

    std::atomic<int> numReaders { 0 };
    std::atomic<juce::Thread::ThreadID> writer { nullptr };

    JUCE_DECLARE_NON_COPYABLE (SoundListLock)
};

} // namespace orva
