#pragma once

#include <span>
#include "base/threads/Relaxed.h"
#include "core/threads/NetworkLocks.h"

namespace orva
{

/** Which voice of a signal graph is being rendered, and by which thread. Only that thread sees the voice: for all others a change
    concerns every voice. */
class VoiceIndex
{
public:
    static constexpr int allVoices = -1, numSlots = 256;

    /** A graph with a single voice always renders voice 0. */
    explicit VoiceIndex (bool isPolyphonic) noexcept : index (isPolyphonic ? allVoices : 0) {}

    /** For processing: the place of the present voice in a table of all voices. */
    int getSlot() const noexcept            { return index & (numSlots - 1); }

    /** For setters: the voice that the calling thread renders, or `allVoices`. */
    int getForThisThread() const noexcept   { return thread == juce::Thread::getCurrentThreadId() ? index.get() : allVoices; }

    /** For setters: what a change by the calling thread concerns of a table, which has an entry for each voice or one for all. */
    template <typename Voice>
    std::span<Voice> getChanged (std::span<Voice> voices) const noexcept
    {
        return voices.size() > 1 && getForThisThread() != allVoices ? voices.subspan (static_cast<size_t> (getSlot()), 1) : voices;
    }

    //==============================================================================
    /** Displays show one voice: the one that began last, and after its end another one. */
    bool isShown() const noexcept           { return getSlot() == shownSlot; }

    /** Called when the present voice begins. */
    void show() noexcept
    {
        shownSlot = getSlot();
        numBlocksOfOthers = 0;
    }

    /** Called with each block of the present voice. */
    void followShown() noexcept
    {
        constexpr auto largestChord = 32;

        if (isShown() || ++numBlocksOfOthers > largestChord)
            show();
    }

private:
    friend class ScopedVoice;

    int shownSlot = 0, numBlocksOfOthers = 0;       // with the network lock held
    Relaxed<int> index;
    Relaxed<juce::Thread::ThreadID> thread { nullptr };

    JUCE_DECLARE_NON_COPYABLE (VoiceIndex)
};

/** The locks of a signal graph, and the voice that each thread renders in it. Its nodes share them: scripts may keep nodes for longer than the graph lives. */
struct NetworkThreads : juce::ReferenceCountedObject
{
    using Ptr = juce::ReferenceCountedObjectPtr<NetworkThreads>;

    explicit NetworkThreads (bool polyphonic) : isPolyphonic (polyphonic), voiceIndex (polyphonic) {}

    const bool isPolyphonic;

    const juce::ReferenceCountedObjectPtr<TreeLock> treeLock { new TreeLock() };
    NetworkLock networkLock;
    VoiceIndex voiceIndex;
};

/** Holds the network lock, and makes the calling thread the one that renders this voice. */
class ScopedVoice
{
public:
    ScopedVoice (NetworkThreads& t, int voice) noexcept
        : threads (t), lock (t.networkLock), previousIndex (t.voiceIndex.index), previousThread (t.voiceIndex.thread)
    {
        threads.voiceIndex.index = voice;
        threads.voiceIndex.thread = juce::Thread::getCurrentThreadId();
    }

    ~ScopedVoice() noexcept
    {
        threads.voiceIndex.thread = previousThread;
        threads.voiceIndex.index = previousIndex;
    }

private:
    NetworkThreads& threads;
    const NetworkLock::ScopedLockType lock;
    const int previousIndex;
    const juce::Thread::ThreadID previousThread;

    JUCE_DECLARE_NON_COPYABLE (ScopedVoice)
};

} // namespace orva
