#pragma once

#include <algorithm>
#include <array>
#include <cmath>

namespace orva
{

/** The gains of the left and the right channel for a place between -1 and 1: constant power, and exactly 1 in the middle. */
inline std::array<float, 2> getPanGains (float place) noexcept
{
    if (place == 0.0f)
        return { 1.0f, 1.0f };

    constexpr auto quarterOfPi = 0.785398163f, sqrt2 = 1.414213562f;
    const auto angle = (std::clamp (place, -1.0f, 1.0f) + 1.0f) * quarterOfPi;
    return { std::cos (angle) * sqrt2, std::sin (angle) * sqrt2 };
}

/** Scales what the channels differ by: 0 makes them equal, 1 leaves them as they are. */
inline void applyStereoWidth (float& left, float& right, float width) noexcept
{
    const auto middle = 0.5f * (left + right);
    const auto side = 0.5f * (right - left) * width;
    left = middle - side;
    right = middle + side;
}

} // namespace orva
