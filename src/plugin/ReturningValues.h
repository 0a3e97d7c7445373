#pragma once

#include <array>
#include <atomic>
#include <juce_core/juce_core.h>

namespace orva
{

/** Tells a parameter what its host wants from what it only hands back.

    Hosts send each value that they hear from the plug-in back to it, a few blocks later, when the user may have turned the control again.
    Values are positions from 0 to 1. Any thread. */
class ReturningValues
{
public:
    /** Audio thread, with each block. */
    void countBlock() noexcept      { ++numBlocks; }

    /** Call it before the host hears the value. */
    void add (float value) noexcept;

    enum class Origin
    {
        host,       ///< it wants this value
        told,       ///< it hands back what it was told
        unclear     ///< told, too, but then what it was told last comes back as well
    };

    Origin findOrigin (float value) noexcept;

    /** May the value that the host was told last still come back? */
    bool isLastExpected() const noexcept;

private:
    static constexpr juce::uint32 longestWay = 20;

    struct Told
    {
        float value = -1.0f;
        juce::uint32 block : 31 = 0, hasReturned : 1 = 1;
    };

    bool isRecent (const Told&) const noexcept;
    bool isExpected (const Told& told) const noexcept      { return ! told.hasReturned && isRecent (told); }

    std::array<std::atomic<Told>, 64> values {};        // a ring
    std::atomic<juce::uint32> numAdded { 0 }, numBlocks { 0 };
};

} // namespace orva
