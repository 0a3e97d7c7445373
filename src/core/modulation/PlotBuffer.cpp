#include "core/modulation/PlotBuffer.h"

namespace orva
{

void PlotBuffer::push (const float* values, int numValues) noexcept
{
    const auto end = readIndex.load (std::memory_order_acquire);
    auto i = writeIndex.load (std::memory_order_relaxed);

    for (int n = 0; n < numValues; ++n)
    {
        const auto next = (i + 1) % capacity;

        if (next == end)
            break;

        ring[static_cast<size_t> (i)] = values[n];
        i = next;
    }

    writeIndex.store (i, std::memory_order_release);
}

} // namespace orva
