/*
 * Fills buffers from one locked generator that all callers share, each taking the next stretch of
 * its sequence. Coloured noise then runs through a recursive filter whose memory belongs to the
 * Noise object, so successive blocks join up.
 */
#include "dsp/ladder/Noise.h"

namespace icstdsp
{

namespace
{
/** Four multiply-with-carry generators that take turns. */
class WhiteNoise
{
public:
    void fill (float* samples, int numSamples)
    {
        const juce::ScopedLock sl (lock);

        for (int i = 0; i < numSamples; ++i)
        {
            auto& lane = lanes[nextLane];
            // The low half is the value, the high half the carry. Even the largest product plus
            // carry fits into 64 bits.
            lane = 4294957665u * (lane & 0xffffffffu) + (lane >> 32);
            nextLane = (nextLane + 1) % std::size (lanes);

            // 23 random bits as the fraction of a number from 2 to 4
            const auto fraction = static_cast<juce::uint32> (lane & 0xffffffffu) >> 9;
            // A fraction of 0 gives 2 - 3 = -1, and 0x400000 gives 3 - 3 = 0.
            samples[i] = std::bit_cast<float> (0x40000000u | fraction) - 3.0f;
        }
    }

private:
    static constexpr juce::uint64 join (juce::uint64 value, juce::uint64 carry) { return value | (carry << 32); }

    juce::CriticalSection lock;
    size_t nextLane = 0;
    juce::uint64 lanes[4] { join (720737861u, 4116189245u), join (2971126000u, 2512201838u),
                            join (2081415386u, 203810988u), join (2900296557u, 1179633008u) };
};
} // namespace

void fillWithNoise (float* samples, int numSamples)
{
    static WhiteNoise generator;
    generator.fill (samples, numSamples);
}

void Noise::process (float* samples, int numSamples)
{
    fillWithNoise (samples, numSamples);

    if (colour == Colour::white)
        return;

    for (int i = 0; i < numSamples; ++i)
    {
        const auto d = samples[i] + 2.479309f * s1 - 1.9850127f * s2 + 0.5056004f * s3;
        samples[i] = 0.57735f * d - 1.093526f * s1 + 0.553428f * s2 - 0.035872f * s3;
        // Shifts the memory by one: s3 gets the old s2, s2 the old s1.
        s3 = std::exchange (s2, std::exchange (s1, d));
    }
}

} // namespace icstdsp
