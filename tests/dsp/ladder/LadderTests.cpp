#include "dsp/ladder/MoogFilter.h"
#include "dsp/ladder/Noise.h"

#include <doctest/doctest.h>
#include <numeric>

using namespace icstdsp;

namespace
{
/** The level of a quiet sine behind a settled filter. */
float measure (float cutoff, float resonance, double frequency, int sampleRate = 44100)
{
    MoogFilter filter;
    filter.prepare (sampleRate);
    filter.setCutoff (cutoff);
    filter.setResonance (resonance);

    std::vector<float> samples (static_cast<size_t> (sampleRate / 2));

    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<float> (0.01 * std::sin (juce::MathConstants<double>::twoPi * frequency * static_cast<double> (i) / sampleRate));

    for (size_t i = 0; i < samples.size(); i += 441)
        filter.process (samples.data() + i, static_cast<int> (std::min (samples.size() - i, size_t (441))));

    return 100.0f * *std::max_element (samples.begin() + sampleRate / 4, samples.end());
}
} // namespace

TEST_CASE ("the ladder filter is a low-pass whose resonance lifts the cut-off")
{
    // At 0 Hz four stages of gain 1.3 follow an input gain of 0.18
    const auto passed = std::pow (1.3f, 4.0f) * 0.18f;

    for (auto cutoff : { 0.4f, 0.7f, 1.0f })
        CHECK (measure (cutoff, 0.0f, 20.0) == doctest::Approx (passed).epsilon (0.02));

    CHECK (measure (0.4f, 0.0f, 8000.0) < 0.001f);
    CHECK (measure (0.7f, 0.0f, 8000.0) > 10.0f * measure (0.5f, 0.0f, 8000.0));

    auto loudest = 0.0f;

    for (auto frequency = 100.0; frequency < 5000.0; frequency *= 1.05)
        loudest = std::max (loudest, measure (0.6f, 0.8f, frequency));

    CHECK (loudest > 2.0f * measure (0.6f, 0.8f, 20.0));
}

TEST_CASE ("the ladder filter sounds the same at every rate")
{
    for (const auto rate : { 48000, 96000, 192000 })
        for (const auto cutoff : { 0.3f, 0.5f, 0.7f, 0.9f })
            for (const auto resonance : { 0.0f, 0.5f, 0.8f })
                for (const auto frequency : { 50.0, 200.0, 800.0, 3200.0 })
                {
                    CAPTURE (rate);
                    CAPTURE (cutoff);
                    CAPTURE (resonance);
                    CAPTURE (frequency);
                    CHECK (measure (cutoff, resonance, frequency, rate) == doctest::Approx (measure (cutoff, resonance, frequency)).epsilon (0.2).scale (0.02));
                }
}

TEST_CASE ("the ladder filter stays bounded while its settings jump")
{
    juce::Random random (7);

    for (auto sampleRate : { 8000.0, 44100.0, 192000.0 })
    {
        MoogFilter filter;
        filter.prepare (sampleRate);
        auto loudest = 0.0f;

        for (int block = 0; block < 2000; ++block)
        {
            float samples[64];
            fillWithNoise (samples, 64);

            filter.setCutoff (random.nextFloat() * 1.2f - 0.1f);
            filter.setResonance (random.nextFloat() * 1.2f - 0.1f);
            filter.process (samples, 64);

            for (auto sample : samples)
                loudest = std::isfinite (sample) ? std::max (loudest, std::abs (sample)) : 1.0e30f;
        }

        CHECK (loudest < 10.0f);
    }
}

TEST_CASE ("noise is uniform and uncorrelated")
{
    std::vector<float> samples (100000);
    fillWithNoise (samples.data(), static_cast<int> (samples.size()));

    const auto [lowest, highest] = std::minmax_element (samples.begin(), samples.end());
    CHECK (*lowest >= -1.0f);
    CHECK (*highest < 1.0f);

    const auto correlate = [&] (int distance)
    {
        return std::inner_product (samples.begin(), samples.end() - distance, samples.begin() + distance, 0.0) / static_cast<double> (samples.size());
    };

    CHECK (std::accumulate (samples.begin(), samples.end(), 0.0) / static_cast<double> (samples.size()) == doctest::Approx (0.0).epsilon (0.01));
    CHECK (correlate (0) == doctest::Approx (1.0 / 3.0).epsilon (0.01));

    for (int distance = 1; distance <= 8; ++distance)
        CHECK (std::abs (correlate (distance)) < 0.01);
}
