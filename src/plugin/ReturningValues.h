#pragma once

#include <array>
#include <atomic>
#include <cmath>
#include <juce_core/juce_core.h>

namespace orva
{

/** Hosts may round a little. */
inline bool isSamePosition (float position, float other) noexcept      { return std::abs (position - other) < 1.0e-6f; }

/** Tells a parameter what its host wants from what it only hands back.

    Hosts send each value that they hear from the plug-in back to it, a little later, when the user may have turned the control again.
    They do so with a block, from their interface, or both: a parameter has one of these for each way. Values are positions from 0 to 1.
    Any thread. */
class ReturningValues
{
public:
    /** How long the host may need, as countTime counts. */
    explicit ReturningValues (juce::uint32 longest) : longestWay (longest) {}

    /** Audio thread, with each block, or every 10 ms if blocks are shorter: a host's interface doesn't hurry for these. */
    void countTime() noexcept       { ++time; }

    /** Call it before the host hears the value. */
    void add (float value) noexcept;

    enum class Origin
    {
        host,       ///< it wants this value
        told,       ///< it hands back what it was told
        unclear     ///< told, too, but then what it was told last comes back as well
    };

    Origin findOrigin (float value) noexcept;

    /** Is this the value that the host was told last? */
    bool isLast (float value) const noexcept;

    /** May that still come back? */
    bool isLastExpected() const noexcept;

private:
    struct Told
    {
        float value = -1.0f;
        juce::uint32 time : 31 = 0, hasReturned : 1 = 1;
    };

    Told getLast() const noexcept;
    bool isRecent (const Told&) const noexcept;
    bool isExpected (const Told& told) const noexcept      { return ! told.hasReturned && isRecent (told); }

    const juce::uint32 longestWay;
    std::array<std::atomic<Told>, 256> values {};        // a ring
    std::atomic<juce::uint32> numAdded { 0 }, time { 0 };
};

} // namespace orva
