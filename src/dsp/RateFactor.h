#pragma once

#include <cmath>

namespace orva
{

/** Lengths that are stated in samples are meant for 44.1 and 48 kHz. Multiplied by this they last about as long at any other rate. */
inline double getRateFactor (double sampleRate) noexcept
{
    return std::exp2 (std::round (std::log2 (sampleRate / 46000.0)));
}

} // namespace orva
