#include "codec/NormalisedRanges.h"
#include <algorithm>

namespace olac
{

NormalisedRange NormalisedRange::clippedTo (int windowStart, int windowEnd) const noexcept
{
    return { leftShift, rightShift, std::max (start, windowStart), std::min (end, windowEnd) };
}

void NormalisedRanges::add (NormalisedRange range)
{
    if (! range.isScaled() || range.end <= range.start)
        return;

    for (auto& existing : ranges)
    {
        if (! existing.hasSameShifts (range))
            continue;

        if (existing.end == range.start)
        {
            existing.end = range.end;
            return;
        }

        if (existing.start == range.end)
        {
            existing.start = range.start;
            return;
        }
    }

    ranges.add (range);
}

void NormalisedRanges::remove (int start, int end)
{
    for (size_t i = 0; i < ranges.size();)
    {
        const auto old = ranges[i];

        if (old.end <= start || old.start >= end)
        {
            ++i;
            continue;
        }

        // The pieces that are left on either side take the entry's place. A second piece goes to the end of the list, where the
        // loop meets it again and leaves it alone.
        const auto before = old.clippedTo (old.start, start);
        const auto after = old.clippedTo (end, old.end);
        ranges.removeUnordered (i);

        for (const auto& piece : { before, after })
            if (piece.start < piece.end)
                ranges.add (piece);
    }
}

} // namespace olac
