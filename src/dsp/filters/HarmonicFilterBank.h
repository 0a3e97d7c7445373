#pragma once

#include <array>

namespace orva
{

/** Resonant bells at a note and its harmonics, in a row. Gains glide, so they may jump. */
class HarmonicFilterBank
{
public:
    static constexpr int maxBands = 16;

    void setSampleRate (double newRate) noexcept        { sampleRate = newRate; }

    /** Begins a note: the sound is forgotten and the next gains are taken at once. Harmonics that the sample rate can't hold
        are left out. */
    void start (double rootFrequency, double q) noexcept;

    /** For as many bands as there are gains, in decibels; the others become flat. */
    void setGains (const float* decibels, int numGains) noexcept;

    void process (float* samples, int numSamples) noexcept;

    /** Forgets the sound. */
    void clear() noexcept;

private:
    static constexpr int stepLength = 16;       // samples between two steps of the gains

    struct Band
    {
        void setGain (float decibels) noexcept;

        float g = 0.0f, q = 1.0f;               // the frequency as a trapezoidal filter sees it
        float a1 = 0.0f, a2 = 0.0f, a3 = 0.0f, m1 = 0.0f;
        float band = 0.0f, low = 0.0f;          // what it remembers
        float gain = 0.0f, wantedGain = 0.0f;
    };

    double sampleRate = 44100.0;
    int numBands = 0;
    bool isNew = true;
    std::array<Band, maxBands> bands;
};

} // namespace orva
