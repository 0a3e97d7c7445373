#pragma once

#include <atomic>
#include <concurrentqueue/concurrentqueue.h>

namespace orva
{

/** The answer of a callback that drains a queue. */
enum class QueueDrain
{
    Continue,        ///< take the next element
    SkipRemaining,   ///< take the remaining elements out without calling the callback
    Stop             ///< end now; the remaining elements stay queued
};

/** A queue that any thread fills without locking and one thread empties.

    Elements of one thread come out in the order in which it pushed them. The capacity given at construction is
    allocated there; beyond it a push allocates another block. */
template <typename Element>
class MultiProducerQueue
{
public:
    explicit MultiProducerQueue (size_t capacity = 512) : queue (capacity), audioThread (queue) {}

    /** Any thread. False only when memory has run out; the element is then gone. The first push of a thread allocates its
        place in the queue; the place of the audio thread, which says so, is there from the start. */
    bool push (Element&& element, bool isOnAudioThread = false)
    {
        used.store (true, std::memory_order_release);
        return isOnAudioThread ? queue.enqueue (audioThread, std::move (element)) : queue.enqueue (std::move (element));
    }

    /** Takes the oldest element out; false when there is none. */
    bool pop (Element& element)             { return wasUsed() && queue.try_dequeue (element); }

    /** Calls `callback (Element&)` for one element after the other, as its answers (QueueDrain) say. Elements pushed
        meanwhile are served as well. */
    template <typename Callback>
    void callForEveryElement (Callback&& callback)
    {
        if (! wasUsed())
            return;

        auto answer = QueueDrain::Continue;

        for (Element element; answer != QueueDrain::Stop && queue.try_dequeue (element); element = {})
            if (answer == QueueDrain::Continue)
                answer = callback (element);
    }

    /** Takes everything out and calls nothing. */
    void clear()
    {
        callForEveryElement ([] (Element&) { return QueueDrain::SkipRemaining; });
    }

    bool isEmpty() const                    { return queue.size_approx() == 0; }

private:
    bool wasUsed() const noexcept           { return used.load (std::memory_order_acquire); }

    moodycamel::ConcurrentQueue<Element> queue;
    moodycamel::ProducerToken audioThread;
    std::atomic<bool> used { false };
};

} // namespace orva
