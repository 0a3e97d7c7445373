#pragma once

#include <span>

namespace orva
{

/** The fundamental frequency of a sound with one pitch up to 3 kHz; 0 when it has none.

    It compares the distances of the highest peaks in ever lower resolutions: where the distance stays the same, it is the
    period. */
double detectPitch (std::span<const double> samples, double sampleRate);

} // namespace orva
