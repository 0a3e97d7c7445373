#pragma once

#include <mutex>
#include <juce_audio_processors/juce_audio_processors.h>

namespace orva
{

/** A project that waits for the message thread. Some hosts open one on a thread of their own, and let the message thread wait for that: nobody
    would ever get the message lock. */
class PostponedState : private juce::AsyncUpdater
{
public:
    /** Tries to get the message lock for two seconds. */
    class PatientLock
    {
    public:
        PatientLock() : gained (tryToEnter()) {}

        bool isGained() const noexcept      { return gained; }

    private:
        bool tryToEnter();

        const juce::MessageManager::Lock lock;
        const bool gained;
    };

    explicit PostponedState (juce::AudioProcessor& p) : processor (p) {}
    ~PostponedState() override      { cancelPendingUpdate(); }

    /** Any thread: the processor gets this state as soon as the message thread is free, unless a newer one comes before it. */
    void postpone (const void* newData, int numBytes);
    void forget();

    /** Any thread, for a host that saves meanwhile. False when nothing waits. */
    bool copyTo (juce::MemoryBlock&) const;

private:
    void handleAsyncUpdate() override;

    juce::AudioProcessor& processor;
    mutable std::mutex mutex;
    juce::MemoryBlock data;         // guarded by it; empty when nothing waits
};

} // namespace orva
