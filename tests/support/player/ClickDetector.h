#pragma once

#include <cstdint>
#include <vector>

namespace orva::test
{

/** Finds clicks in one channel: jumps that stand out of a signal that is smooth around them. Attacks, noise and bright
    steady tones don't count, because their neighbourhood is as rough as they are, nor do mere changes of slope. */
class ClickDetector
{
public:
    struct Click
    {
        int64_t sample;     /**< since prepare() */
        float size;         /**< of the jump, 1 is full scale */
    };

    void prepare (double sampleRate);

    /** Calls back with each click found. Clicks are known 60 ms after they happened. */
    template <typename Function>
    void process (const float* samples, int numSamples, Function&& found)
    {
        for (int i = 0; i < numSamples; ++i)
            if (const auto size = push (samples[i]); size > 0.0f)
                found (Click { position - reach - 1, size });
    }

private:
    float push (float sample);
    float jumpAt (int64_t index) const;
    bool standsOut (int64_t index, float size) const;
    float at (int64_t index) const      { return curvature[static_cast<size_t> (index & mask)]; }

    std::vector<float> curvature;       // the newest second differences
    int64_t position = 0, reach = 0, mask = 0, lastClick = 0;
    float last = 0.0f, beforeLast = 0.0f;
};

} // namespace orva::test
