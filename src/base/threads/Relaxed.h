#pragma once

#include <atomic>

namespace orva
{

/** A plain value that one thread writes while others read it, as the attributes and meters of a module are.
    It reads and assigns like the value itself. Other memory is not ordered by it. */
template <typename Type>
class Relaxed
{
public:
    constexpr Relaxed() noexcept : value (Type()) {}
    constexpr Relaxed (Type initial) noexcept : value (initial) {}
    Relaxed (const Relaxed& other) noexcept : value (other.get()) {}

    Relaxed& operator= (Type newValue) noexcept
    {
        value.store (newValue, std::memory_order_relaxed);
        return *this;
    }

    Relaxed& operator= (const Relaxed& other) noexcept    { return *this = other.get(); }

    Type get() const noexcept          { return value.load (std::memory_order_relaxed); }
    operator Type() const noexcept     { return get(); }

private:
    std::atomic<Type> value;
};

} // namespace orva
