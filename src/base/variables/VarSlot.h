#pragma once

#include <atomic>
#include "base/variables/ReleaseVar.h"

namespace orva
{

/** A juce::var that any thread may read and write at any time.

    Numbers are read without a lock. Everything else is copied under a lock that is held for the copy of one reference;
    the value that a write replaces is destroyed after it. */
class VarSlot
{
public:
    VarSlot() noexcept = default;
    ~VarSlot()                                              { releaseBits (exchange ({ varTypes.none, 0 })); }

    juce::var get() const                                   { juce::var result; read (result); return result; }

    /** Copies the value into a var that was just made, and returns it. */
    const juce::var& read (juce::var& newVar) const noexcept
    {
        const auto seen = version.load (std::memory_order_acquire);
        VarBits bits;
        bits.type = type.load (std::memory_order_acquire);
        bits.payload = payload.load (std::memory_order_acquire);

        if ((seen & 1) == 0 && version.load (std::memory_order_relaxed) == seen && isPlainType (bits.type))
            bitsOf (newVar) = bits;
        else
            readLocked (newVar);

        return newVar;
    }

    void set (const juce::var& newValue)                    { releaseBits (exchange (copyBits (newValue))); }

    /** Whether this very object is the value. It must be alive. */
    bool holds (const juce::ReferenceCountedObject& object) const noexcept
    {
        return payload.load (std::memory_order_acquire) == reinterpret_cast<std::uint64_t> (&object) && type.load (std::memory_order_acquire) == varTypes.object;
    }

    /** Changes with every write: tells whether a value is still the one that was seen before. */
    std::uint32_t getVersion() const noexcept               { return version.load (std::memory_order_acquire); }

    /** The value in place, for callers who know that no other thread writes it now. */
    const juce::var& getReference() const noexcept          { return reinterpret_cast<const juce::var&> (*this); }

private:
    /** The version is odd while the slot is locked. */
    std::uint32_t lock() const noexcept;
    VarBits exchange (const VarBits& newValue) noexcept;
    void readLocked (juce::var& newVar) const noexcept;

    // The first two members have the layout of a juce::var.
    std::atomic<const void*> type { varTypes.none };
    std::atomic<std::uint64_t> payload { 0 };
    mutable std::atomic<std::uint32_t> version { 0 };

    JUCE_DECLARE_NON_COPYABLE (VarSlot)
};

} // namespace orva
