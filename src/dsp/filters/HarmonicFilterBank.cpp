#include "dsp/filters/HarmonicFilterBank.h"

#include <algorithm>
#include <cmath>

namespace orva
{

void HarmonicFilterBank::start (double rootFrequency, double q) noexcept
{
    numBands = std::clamp (static_cast<int> (std::lround (0.4 * sampleRate / rootFrequency)), 1, maxBands);

    while (numBands > 0 && numBands * rootFrequency > 0.49 * sampleRate)
        --numBands;

    for (int i = 0; i < numBands; ++i)
    {
        auto& band = bands[static_cast<size_t> (i)];
        band = {};
        band.g = static_cast<float> (std::tan (3.14159265358979 * (i + 1) * rootFrequency / sampleRate));
        band.q = static_cast<float> (std::max (0.01, q));
    }

    isNew = true;
}

void HarmonicFilterBank::setGains (const float* decibels, int numGains) noexcept
{
    for (int i = 0; i < numBands; ++i)
    {
        auto& band = bands[static_cast<size_t> (i)];
        band.wantedGain = i < numGains ? decibels[i] : 0.0f;

        if (isNew)
            band.setGain (band.wantedGain);
    }

    isNew = false;
}

void HarmonicFilterBank::Band::setGain (float decibels) noexcept
{
    gain = decibels;

    const auto a = std::pow (10.0f, gain / 40.0f);
    const auto k = 1.0f / (q * a);
    a1 = 1.0f / (1.0f + g * (g + k));
    a2 = g * a1;
    a3 = g * a2;
    m1 = k * (a * a - 1.0f);
}

void HarmonicFilterBank::process (float* samples, int numSamples) noexcept
{
    for (int start = 0; start < numSamples; start += stepLength)
    {
        const auto end = std::min (start + stepLength, numSamples);

        for (int b = 0; b < numBands; ++b)
        {
            auto& band = bands[static_cast<size_t> (b)];

            // A flat band rests. What it remembers would ring when it comes back, perhaps long after the note.
            if (band.gain == 0.0f && band.wantedGain == 0.0f)
            {
                band.band = band.low = 0.0f;
                continue;
            }

            auto m1 = band.m1;

            if (band.gain != band.wantedGain)
            {
                const auto distance = band.wantedGain - band.gain;
                band.setGain (std::abs (distance) < 0.05f ? band.wantedGain : band.gain + 0.05f * distance * static_cast<float> (end - start) / stepLength);
            }

            const auto a1 = band.a1, a2 = band.a2, a3 = band.a3, step = (band.m1 - m1) / static_cast<float> (end - start);
            auto state1 = band.band, state2 = band.low;

            for (int i = start; i < end; ++i)
            {
                const auto difference = samples[i] - state2;
                const auto bandPass = a1 * state1 + a2 * difference;
                const auto lowPass = state2 + a2 * state1 + a3 * difference;
                state1 = 2.0f * bandPass - state1;
                state2 = 2.0f * lowPass - state2;
                m1 += step;
                samples[i] += m1 * bandPass;
            }

            band.band = std::isfinite (state1) ? state1 : 0.0f;
            band.low = std::isfinite (state2) ? state2 : 0.0f;
        }
    }
}

void HarmonicFilterBank::clear() noexcept
{
    for (auto& band : bands)
        band.band = band.low = 0.0f;
}

} // namespace orva
