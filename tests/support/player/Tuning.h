#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <limits>
#include <numbers>
#include <span>

namespace orva::test
{

/** How many cents a sound is above a frequency, from which it is no more than a semitone away. Not a number when that isn't in it.

    The phase of its strongest partial is compared at two places, first close to each other, then at ever greater distances. */
inline double measureCents (std::span<const float> samples, double frequency, double sampleRate)
{
    constexpr auto numPeriods = 8;
    const auto length = static_cast<size_t> (numPeriods * sampleRate / frequency);

    const auto getPart = [&] (size_t start, double f)
    {
        std::complex<double> sum;

        for (size_t i = 0; i < length; ++i)
            sum += (1.0 - std::cos (2.0 * std::numbers::pi * (static_cast<double> (i) + 0.5) / static_cast<double> (length))) * static_cast<double> (samples[start + i])
                 * std::polar (1.0, -2.0 * std::numbers::pi * f * static_cast<double> (start + i) / sampleRate);

        return sum / static_cast<double> (length);
    };

    std::array<double, 24> levels {};

    for (size_t i = 0; i < levels.size() && static_cast<double> (i + 1) * frequency < 0.45 * sampleRate; ++i)
        levels[i] = std::abs (getPart (0, static_cast<double> (i + 1) * frequency));

    auto mean = 0.0, power = 0.0, odd = 0.0;
    const auto strongest = std::max_element (levels.begin(), levels.end());

    for (const auto sample : samples.first (length))
    {
        mean += static_cast<double> (sample) / static_cast<double> (length);
        power += static_cast<double> (sample) * static_cast<double> (sample) / static_cast<double> (length);
    }

    for (size_t i = 0; i < levels.size(); i += 2)
        odd = std::max (odd, levels[i]);

    // A sound an octave higher has the even partials only
    if (! (*strongest > 0.05 * std::sqrt (power - mean * mean)) || odd < 0.05 * *strongest)
        return std::numeric_limits<double>::quiet_NaN();

    const auto expected = frequency * static_cast<double> (strongest - levels.begin() + 1);
    auto found = expected;

    for (auto distance = length / numPeriods / 2; distance <= 16 * length && distance + length <= samples.size(); distance *= 2)
        found += std::arg (getPart (distance, found) / getPart (0, found)) * sampleRate / (2.0 * std::numbers::pi * static_cast<double> (distance));

    return 1200.0 * std::log2 (found / expected);
}

} // namespace orva::test
