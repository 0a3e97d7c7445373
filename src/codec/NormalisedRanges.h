#pragma once

#include "codec/SmallList.h"
#include <cstdint>

namespace olac
{

/** The samples from start up to, not including, end are stored scaled up: a value v stands for v / 2^shift. */
struct NormalisedRange
{
    bool isScaled() const noexcept                                      { return leftShift != 0 || rightShift != 0; }
    bool hasSameShifts (const NormalisedRange& other) const noexcept    { return leftShift == other.leftShift && rightShift == other.rightShift; }

    /** The part of this range inside [windowStart, windowEnd); its length may come out as 0 or less. */
    NormalisedRange clippedTo (int windowStart, int windowEnd) const noexcept;

    uint8_t leftShift = 0, rightShift = 0;      // 0 to 8
    int start = 0, end = 0;
};

/** Tells which samples of a 16-bit buffer are stored scaled up, and by how much. Ranges never overlap. */
class NormalisedRanges
{
public:
    /** Adds a range, or widens one with the same shifts that it touches. Ranges without scaling or length are dropped. */
    void add (NormalisedRange range);

    /** Forgets the scaling of [start, end); what lies outside keeps its own. */
    void remove (int start, int end);

    void clear() noexcept               { ranges.clear(); }
    bool isEmpty() const noexcept       { return ranges.empty(); }
    size_t size() const noexcept        { return ranges.size(); }
    void reserve (size_t numRanges)     { ranges.reserve (numRanges); }

    const NormalisedRange* begin() const noexcept   { return ranges.begin(); }
    const NormalisedRange* end() const noexcept     { return ranges.end(); }

private:
    SmallList<NormalisedRange, 16> ranges;
};

} // namespace olac
