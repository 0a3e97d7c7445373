#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** A bounded first-in first-out queue between any number of threads, the audio thread included.

    All storage is made by the constructor. Neither side takes a lock or allocates, unless the element's own copy does.
*/
template <typename Element>
class LockfreeQueue
{
public:
    explicit LockfreeQueue (int capacity) : places (std::make_unique<Place[]> ((size_t) capacity)), numPlaces ((size_t) capacity)
    {
        jassert (capacity > 1);

        for (size_t i = 0; i < numPlaces; ++i)
            places[i].turn.store (i, std::memory_order_relaxed);
    }

    /** Returns false, and leaves the queue alone, if every place is taken. */
    bool push (Element element)
    {
        auto position = nextPush.load (std::memory_order_relaxed);

        if (auto* place = claim (nextPush, position, 0))
        {
            place->element = std::move (element);
            place->turn.store (position + 1, std::memory_order_release);
            return true;
        }

        return false;
    }

    /** Moves the oldest element into the argument. Returns false if the queue is empty. */
    bool pop (Element& result)
    {
        auto position = nextPop.load (std::memory_order_relaxed);

        if (auto* place = claim (nextPop, position, 1))
        {
            result = std::exchange (place->element, Element());
            place->turn.store (position + numPlaces, std::memory_order_release);
            return true;
        }

        return false;
    }

    void clear()
    {
        for (Element dropped; pop (dropped);)
            dropped = Element();
    }

    /** Only a hint while other threads push or pop. */
    int getNumWaiting() const noexcept
    {
        const auto popped = nextPop.load(), pushed = nextPush.load();
        return pushed > popped ? (int) juce::jmin (numPlaces, pushed - popped) : 0;
    }

    int getCapacity() const noexcept { return (int) numPlaces; }

private:
    // Positions count up for ever. A place may be written when its turn is the position of a push, and read when it is
    // one more: so each side needs only its own counter, and a place is never touched by two threads.
    struct Place
    {
        std::atomic<size_t> turn { 0 };
        Element element {};
    };

    Place* claim (std::atomic<size_t>& counter, size_t& position, size_t turnOffset) noexcept
    {
        for (;;)
        {
            auto& place = places[position % numPlaces];
            const auto ahead = (std::ptrdiff_t) (place.turn.load (std::memory_order_acquire) - (position + turnOffset));

            if (ahead < 0)
                return nullptr;

            if (ahead > 0)
                position = counter.load (std::memory_order_relaxed);
            else if (counter.compare_exchange_weak (position, position + 1, std::memory_order_relaxed))
                return &place;
        }
    }

    std::unique_ptr<Place[]> places;
    const size_t numPlaces;

    alignas (64) std::atomic<size_t> nextPush { 0 };
    alignas (64) std::atomic<size_t> nextPop { 0 };

    JUCE_DECLARE_NON_COPYABLE (LockfreeQueue)
};

} // namespace orva
