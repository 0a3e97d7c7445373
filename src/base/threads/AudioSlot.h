#pragma once

#include <atomic>
#include <juce_core/juce_core.h>

namespace orva
{

/** Holds one object that the audio thread uses while other threads replace it.

    Writers build the new object outside, install it and get the old one back once the audio thread has let go of
    it, so nothing is ever freed or waited for on the audio thread. One audio thread reads at a time. */
template <typename Type>
class AudioSlot
{
public:
    AudioSlot() = default;
    explicit AudioSlot (std::unique_ptr<Type> initial) noexcept : installed (initial.release()) {}
    ~AudioSlot() { delete installed.load(); }

    /** Audio thread: keeps the present object alive while in scope. Read it once per block. */
    class Reader
    {
    public:
        explicit Reader (AudioSlot& s) noexcept : slot (s), outer (s.inUse.load())
        {
            if (outer != nullptr)
            {
                object = outer;
                return;
            }

            // The writer waits for `inUse` to change, so the object must be announced before it is used. When it was
            // replaced in between, the new one is taken.
            do
            {
                object = slot.installed.load();
                slot.inUse.store (object);
            }
            while (object != slot.installed.load());
        }

        ~Reader() noexcept
        {
            if (outer == nullptr)
                slot.inUse.store (nullptr);
        }

        Type* get() const noexcept           { return object; }
        Type* operator->() const noexcept    { return object; }
        Type& operator*() const noexcept     { return *object; }
        explicit operator bool() const noexcept { return object != nullptr; }

    private:
        AudioSlot& slot;
        Type* const outer;
        Type* object = nullptr;

        JUCE_DECLARE_NON_COPYABLE (Reader)
    };

    /** Any thread but the audio thread: installs an object, waits until the audio thread has left the old one (at most
        the rest of its block), and returns the old one. */
    std::unique_ptr<Type> exchange (std::unique_ptr<Type> next)
    {
        const juce::ScopedLock oneWriter (writerLock);
        std::unique_ptr<Type> previous (installed.exchange (next.release()));

        while (previous != nullptr && inUse.load() == previous.get())
            juce::Thread::sleep (1);

        return previous;
    }

    /** As `exchange`, and deletes the old object on this thread. */
    void install (std::unique_ptr<Type> next)    { exchange (std::move (next)); }

    /** Writers only: the present object, which stays valid until this or another writer replaces it. */
    Type* getInstalled() const noexcept          { return installed.load(); }

private:
    std::atomic<Type*> installed { nullptr }, inUse { nullptr };
    juce::CriticalSection writerLock;

    JUCE_DECLARE_NON_COPYABLE (AudioSlot)
};

} // namespace orva
