#pragma once

#include <cmath>

namespace orva
{

/** For scripts, which write phrases in samples: whole ones, so that their conversions and the phrases agree on each beat. A sample rate that
    isn't known yet counts as 44100, a tempo as 120. */
inline double getSamplesPerQuarter (double sampleRate, double tempo) noexcept
{
    const auto seconds = 60.0f / static_cast<float> (tempo > 0.0 ? tempo : 120.0);
    return std::fmax (1.0f, std::trunc (static_cast<float> (sampleRate > 0.0 ? sampleRate : 44100.0) * seconds));
}

} // namespace orva
