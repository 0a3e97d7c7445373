#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include "base/variables/VarSlot.h"

namespace orva
{

/** Named values that only ever grow: an entry never moves and is never removed, so that parsed scripts, the debugger and
    native code can keep pointers to it. Any thread may look up and read while another one adds. */
class VarStore
{
public:
    struct Entry
    {
        juce::Identifier name;
        VarSlot value;
    };

    int size() const noexcept                       { return count.load (std::memory_order_acquire); }

    /** In the order in which they were added; the index must be below size(). */
    Entry& operator[] (int index) const noexcept
    {
        const auto position = static_cast<unsigned> (index) + firstChunkSize;
        const auto chunk = highestBit (position);
        return chunks[chunk - firstChunkBit][position - (1u << chunk)];
    }

    /** The value of that name, or null. */
    VarSlot* find (const juce::Identifier& name) const noexcept;

    /** Adds an undefined value unless there is one. */
    VarSlot& findOrAdd (const juce::Identifier& name);

private:
    // Each chunk is twice as large as the one before.
    static constexpr unsigned firstChunkBit = 5, firstChunkSize = 1u << firstChunkBit, maxChunks = 20;

    static unsigned highestBit (unsigned n) noexcept    { return 31u - static_cast<unsigned> (__builtin_clz (n)); }

    std::array<std::unique_ptr<Entry[]>, maxChunks> chunks;
    std::atomic<int> count { 0 };
    std::mutex growing;
};

} // namespace orva
