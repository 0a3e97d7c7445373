#pragma once

#include <array>
#include <atomic>
#include <memory>

namespace orva
{

/** A list that only ever grows: its elements never move, so any thread may read them while another one adds. */
template <typename Element>
class GrowingList
{
public:
    int size() const noexcept                       { return count.load (std::memory_order_acquire); }

    /** The index must be below size(). */
    Element& operator[] (int index) const noexcept
    {
        const auto position = static_cast<unsigned> (index) + firstChunkSize;
        const auto chunk = highestBit (position);
        return chunks[chunk - firstChunkBit][position - (1u << chunk)];
    }

    /** The function fills the new element; then the others see it. One thread at a time. False when the list is full. */
    template <typename Fill>
    bool add (Fill&& fill)
    {
        const auto index = count.load (std::memory_order_relaxed);
        const auto chunk = highestBit (static_cast<unsigned> (index) + firstChunkSize) - firstChunkBit;

        if (chunk >= maxChunks)
            return false;

        if (chunks[chunk] == nullptr)
            chunks[chunk].reset (new Element[firstChunkSize << chunk]);

        fill ((*this)[index]);
        count.store (index + 1, std::memory_order_release);
        return true;
    }

private:
    // Each chunk is twice as large as the one before.
    static constexpr unsigned firstChunkBit = 5, firstChunkSize = 1u << firstChunkBit, maxChunks = 20;

    static unsigned highestBit (unsigned n) noexcept    { return 31u - static_cast<unsigned> (__builtin_clz (n)); }

    std::array<std::unique_ptr<Element[]>, maxChunks> chunks;
    std::atomic<int> count { 0 };
};

} // namespace orva
