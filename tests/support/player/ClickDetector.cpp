#include "tests/support/player/ClickDetector.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace orva::test
{

namespace
{
constexpr float smallestJump = 0.003f;      // -50 dB
constexpr float standsOutBy = 5.0f;
constexpr int64_t width = 4;                // samples that one jump may take
constexpr int mostRoughNeighbours = 6;      // so that the two ends of a gap are found, but not a low saw tone
}

void ClickDetector::prepare (double sampleRate)
{
    reach = static_cast<int64_t> (0.06 * sampleRate);

    const auto size = std::bit_ceil (static_cast<uint64_t> (2 * reach + 2));
    mask = static_cast<int64_t> (size) - 1;
    curvature.assign (size, 0.0f);
    position = 0;
    lastClick = -width;
    last = beforeLast = 0.0f;
}

/** Returns the size of the click that lies `reach` back, or 0. */
float ClickDetector::push (float sample)
{
    ++position;
    curvature[static_cast<size_t> (position & mask)] = sample - 2.0f * last + beforeLast;
    beforeLast = last;
    last = sample;

    const auto candidate = position - reach;
    const auto size = jumpAt (candidate);

    if (size < smallestJump || candidate - lastClick < width || ! standsOut (candidate, size))
        return 0.0f;

    lastClick = candidate;
    return size;
}

/** A jump bends the signal one way and at once back again. */
float ClickDetector::jumpAt (int64_t index) const
{
    const auto bend = at (index);
    float back = 0.0f;

    if (std::abs (bend) >= smallestJump)
        for (int64_t distance = 1; distance < width; ++distance)
            back = std::max (back, bend > 0.0f ? -at (index + distance) : at (index + distance));

    return std::min (std::abs (bend), back);
}

bool ClickDetector::standsOut (int64_t index, float size) const
{
    int roughNeighbours = 0;

    for (int64_t distance = width; distance <= reach; ++distance)
        for (auto neighbour : { index - distance, index + distance })
            if (std::abs (at (neighbour)) * standsOutBy > size && ++roughNeighbours > mostRoughNeighbours)
                return false;

    return true;
}

} // namespace orva::test
