#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Samples of one channel that follow each other: floats, or 16-bit ones, of which eight from each position on are readable. The factor turns
    either into the values that are heard. */
struct SourceSamples
{
    const float* floats = nullptr;
    const int16_t* integers = nullptr;
    float factor = 1.0f;
};

/** Where a source is read: from `start` on, and how far each position is from the next. */
struct ReadPositions
{
    double start = 0.0, step = 1.0;
    const float* steps = nullptr;       // one for each, or null when it's always `step`
};

struct InterpolatedOutput
{
    float* samples;
    float gain;
};

/** Adds what lies on straight lines between the samples of the source to the output. The number of positions is a multiple of 8. */
void interpolate (const SourceSamples&, const ReadPositions&, int numPositions, InterpolatedOutput) noexcept;

/** The same for a source that is heard on both sides. */
void interpolate (const SourceSamples&, const ReadPositions&, int numPositions, InterpolatedOutput left, InterpolatedOutput right) noexcept;

} // namespace orva
