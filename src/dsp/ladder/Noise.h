#pragma once

#include <juce_core/juce_core.h>

namespace icstdsp
{

/** Uniform white noise in [-1, 1) from a generator that the whole process shares. Takes a lock. */
void fillWithNoise (float* samples, int numSamples);

/** Generates white noise, or noise with a falling spectrum. */
class Noise
{
public:
    enum class Colour { white, coloured };

    explicit Noise (Colour colourToUse = Colour::white) : colour (colourToUse) {}

    /** Overwrites the samples. */
    void process (float* samples, int numSamples);

private:
    const Colour colour;
    float s1 = 0.0f, s2 = 0.0f, s3 = 0.0f;
};

} // namespace icstdsp
