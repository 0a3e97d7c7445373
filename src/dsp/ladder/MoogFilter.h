#pragma once

#include <array>
#include <atomic>
#include <juce_core/juce_core.h>

namespace icstdsp
{

/** A four-pole ladder low-pass with saturating stages, computed at twice the sample rate. At any rate it sounds as at 44.1 kHz.

    Changes of the settings are spread over the next block, but the first sound hears them at once. Create and destroy it outside the audio thread.
*/
class MoogFilter
{
public:
    MoogFilter();

    void prepare (double sampleRate) noexcept;

    /** Forgets all sound. */
    void reset() noexcept;

    /** From 0, nearly closed, to 1, fully open; equal steps are equal intervals. */
    void setCutoff (float normalised) noexcept      { cutoff = normalised; }

    /** 0 to 1; the highest whistles. */
    void setResonance (float amount) noexcept       { resonance = amount; }

    void process (float* samples, int numSamples) noexcept;
    void process (const float* source, float* destination, int numSamples) noexcept;

private:
    /** Faint noise for all filters: it starts the resonance and keeps the states from becoming denormal. */
    struct NoiseTable
    {
        NoiseTable();

        std::array<float, 4096> values;
        std::atomic<int> numFiltersCreated { 0 };
    };

    /** The factors of the stages for a pair of coefficient and resonance. */
    struct Stages
    {
        Stages (float coefficient, float resonance, float stepLength) noexcept;

        float rate, feedback, inputGain;
    };

    float getCoefficient() const noexcept;
    float step (const Stages&, float input) noexcept;

    juce::SharedResourcePointer<NoiseTable> noise;
    size_t noiseIndex;

    float cutoff = 1.0f, resonance = 0.0f;
    float stepLength = 1.0f;            ///< compared with that at 44.1 kHz
    float saturationDecay = 0.993f, saturationGain = 0.062f;
    float currentCoefficient = 1.0f, currentResonance = 0.0f;
    bool hasSounded = false;

    float s1 = 0.0f, s2 = 0.0f, s3 = 0.0f, s4 = 0.0f, saturation = 0.0f;
    float lastInput = 0.0f, lastStep = 0.0f, lastHalfStep = 0.0f, lastOutput = 0.0f;
};

} // namespace icstdsp
