#pragma once

#include <memory>
#include <juce_core/juce_core.h>
#include "base/variables/ShortLock.h"

namespace orva
{

/** Data that is replaced as a whole while any thread reads it. What a reader got never changes and lives as long as it
    holds it. */
template <typename Value>
class Snapshot
{
public:
    using Ptr = std::shared_ptr<const Value>;

    Snapshot() = default;

    /** Any thread, the audio thread too. Before a loop over it, keep it in a variable: the loop doesn't hold it. */
    Ptr get() const noexcept
    {
        const ScopedShortLock sl (lock);
        return current;
    }

    /** Not on the audio thread. The old data is released on this thread unless a reader still holds it. */
    void set (Value newValue)
    {
        auto next = std::make_shared<const Value> (std::move (newValue));
        const ScopedShortLock sl (lock);
        current.swap (next);
    }

private:
    mutable ShortLock lock;
    Ptr current = std::make_shared<const Value>();

    JUCE_DECLARE_NON_COPYABLE (Snapshot)
};

} // namespace orva
