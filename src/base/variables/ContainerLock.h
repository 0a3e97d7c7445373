#pragma once

#include "base/variables/ShortLock.h"
#include "base/variables/VarBits.h"

namespace orva
{

/** Guards one array or object of a script while a single element is read or written.

    Containers share a fixed set of locks. So hold only one at a time and run nothing else under it. Native code that walks
    through an array which scripts may change takes a copy with SharedArray::copy instead. */
class ContainerLock
{
public:
    explicit ContainerLock (const juce::ReferenceCountedObject* container) noexcept : lock (lockOf (container))   { lock.enter(); }
    ~ContainerLock() noexcept                                                                                   { lock.exit(); }

private:
    struct alignas (64) Padded { ShortLock lock; };

    static constexpr unsigned numLocks = 64;
    static inline Padded locks[numLocks];

    static ShortLock& lockOf (const juce::ReferenceCountedObject* container) noexcept
    {
        const auto address = reinterpret_cast<std::uintptr_t> (container);
        return locks[((address >> 4) ^ (address >> 10)) % numLocks].lock;
    }

    ShortLock& lock;

    JUCE_DECLARE_NON_COPYABLE (ContainerLock)
};

} // namespace orva
