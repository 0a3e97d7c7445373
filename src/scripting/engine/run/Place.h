#pragma once

#include <cstdint>
#include <memory>
#include <vector>
#include "base/variables/ReleaseVar.h"
#include "scripting/engine/run/Lane.h"

namespace orva::script
{

/** Where to find a value that only the running lane touches: a distance from one of the three origins of its Scope.

    So one addition reaches a literal, a local variable or an argument, whatever lane runs. An empty place, and a variable
    that is not there yet, read as a value whose type is null. */
class Place
{
public:
    enum class Origin : std::uint32_t
    {
        zero,       /**< the value exists once and never changes */
        lane,       /**< the value exists once per lane */
        frame       /**< the value belongs to the running call of a function object */
    };

    static constexpr int numOrigins = 3;
    using Origins = std::uintptr_t[numOrigins];

    Place() noexcept : Place (Origin::zero, reinterpret_cast<std::uintptr_t> (&nothing)) {}
    Place (Origin o, std::uintptr_t distanceFromOrigin) noexcept : distance (distanceFromOrigin), origin (o) {}

    explicit Place (const juce::var& constant) noexcept : Place (Origin::zero, reinterpret_cast<std::uintptr_t> (&constant)) {}

    juce::var& in (const Origins& origins) const noexcept
    {
        return *reinterpret_cast<juce::var*> (origins[static_cast<size_t> (origin)] + distance);
    }

    bool isEmpty() const noexcept       { return distance == reinterpret_cast<std::uintptr_t> (&nothing); }

private:
    static inline const VarBits nothing { nullptr, 0 };

    std::uintptr_t distance;
    Origin origin;
};

/** Whether a place held a value. */
inline bool isPresent (const juce::var& placed) noexcept    { return bitsOf (placed).type != nullptr; }

/** Ends a variable: reads as not present afterwards. */
inline void makeAbsent (juce::var& placed) noexcept
{
    const auto old = std::exchange (bitsOf (placed), { nullptr, 0 });

    if (old.type != nullptr)
        releaseBits (old);
}

/** Writes a variable that may be absent. The value may stand in the variable itself. */
inline void assignPlaced (juce::var& placed, const juce::var& value)
{
    // Mostly a number gets a new value.
    if (const auto* type = bitsOf (value).type; type == bitsOf (placed).type && isNumberType (type))
    {
        bitsOf (placed).payload = bitsOf (value).payload;
        return;
    }

    const auto old = std::exchange (bitsOf (placed), copyBits (value));

    if (old.type != nullptr)
        releaseBits (old);
}

/** The same for values that come from native code: scripts calculate with 64-bit integers. */
inline void assignFromOutside (juce::var& placed, const juce::var& value)
{
    assignPlaced (placed, value);

    if (bitsOf (placed).type == varTypes.int32)
        bitsOf (placed) = { varTypes.int64, static_cast<std::uint64_t> (juce::int64 (bitsOf (placed).int32)) };
}

/** The memory of all variables that exist once per lane. It grows while scripts are parsed; nothing in it ever moves. */
class LaneMemory
{
public:
    ~LaneMemory();

    /** Allocates a place, which holds an absent value in each lane. */
    Place allocate();

    /** The origin of a scope in that lane. */
    static std::uintptr_t getOrigin (Lane lane) noexcept    { return static_cast<size_t> (lane) * sizeof (Chunk::lanes[0]); }

private:
    struct Chunk
    {
        static constexpr int size = 256;
        VarBits lanes[numLanes][size] {};
    };

    std::vector<std::unique_ptr<Chunk>> chunks;
    int numUsedOfLast = Chunk::size;
};

} // namespace orva::script
