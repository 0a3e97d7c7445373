/*
 * Locks a slot by making its version odd, for writes and for copies that need a reference counted.
 * A write ends on the next even version, so 6 becomes 7 and then 8, and the caller must release
 * the old bits it gets back.
 */
#include "base/variables/VarSlot.h"
#include <thread>

namespace orva
{

std::uint32_t VarSlot::lock() const noexcept
{
    for (int i = 0;; ++i)
    {
        auto seen = version.load (std::memory_order_relaxed);

        if ((seen & 1) == 0 && version.compare_exchange_weak (seen, seen + 1, std::memory_order_acq_rel))
            return seen;

        // As in ShortLock: poll, yield, sleep.
        if (i > 1000)
            std::this_thread::sleep_for (std::chrono::microseconds (20));
        else if (i > 20)
            std::this_thread::yield();
    }
}

VarBits VarSlot::exchange (const VarBits& newValue) noexcept
{
    const auto seen = lock();

    VarBits old;
    old.type = type.load (std::memory_order_relaxed);
    old.payload = payload.load (std::memory_order_relaxed);
    type.store (newValue.type, std::memory_order_release);
    payload.store (newValue.payload, std::memory_order_release);

    version.store (seen + 2, std::memory_order_release);
    return old;
}

void VarSlot::readLocked (juce::var& newVar) const noexcept
{
    const auto seen = lock();
    newVar = getReference();
    // Nothing was changed, so the version seen before returns and getVersion reports no write.
    version.store (seen, std::memory_order_release);
}

} // namespace orva
