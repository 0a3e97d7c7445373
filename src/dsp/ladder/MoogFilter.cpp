#include "dsp/ladder/MoogFilter.h"
#include "dsp/ladder/Noise.h"

namespace icstdsp
{

MoogFilter::NoiseTable::NoiseTable()
{
    Noise (Noise::Colour::coloured).process (values.data(), static_cast<int> (values.size()));

    for (auto& value : values)
        value *= 3.0e-15f;
}

MoogFilter::MoogFilter() : noiseIndex (static_cast<size_t> (noise->numFiltersCreated++) * 2531 % noise->values.size())
{
}

void MoogFilter::prepare (double sampleRate) noexcept
{
    constexpr auto decay = 0.993, gain = 0.062;

    stepLength = static_cast<float> (44100.0 / sampleRate);
    saturationDecay = static_cast<float> (std::pow (decay, 44100.0 / sampleRate));
    saturationGain = stepLength == 1.0f ? static_cast<float> (gain) : static_cast<float> (gain * (1.0 - saturationDecay) / (1.0 - decay));
}

void MoogFilter::reset() noexcept
{
    s1 = s2 = s3 = s4 = saturation = 0.0f;
    lastInput = lastStep = lastHalfStep = lastOutput = 0.0f;
    hasSounded = false;
}

float MoogFilter::getCoefficient() const noexcept
{
    static const auto root = static_cast<float> (std::sqrt (50.0 / 44100.0)), logScale = -std::log (root);
    return std::exp (juce::jlimit (0.0f, 1.0f, cutoff) * logScale) * root;
}

MoogFilter::Stages::Stages (float coefficient, float resonance, float stepLength) noexcept
{
    // The part of its input that a stage takes over in a step. It grows with the cutoff, and less so near the top, where steps are long for the tone:
    // a fit that keeps the whistle in tune.
    const auto squared = coefficient * coefficient;
    const auto damped = (1.0f - resonance) * squared;
    const auto r = 0.5f * damped * damped + squared;

    rate = ((0.3f * r - 0.74375f) * r + 1.25f) * r;

    // The memory of a stage lasts equally long in steps of any length.
    if (stepLength != 1.0f && rate < 1.0f)
        rate = 1.0f - std::pow (1.0f - rate, stepLength);

    // Where each stage is 45 degrees late, it lets 1.3 / sqrt (2) through. All four are then against their input, with 1 / 1.4 of its level: fed back
    // 1.4 times, it whistles. High rates need a little more or less.
    feedback = (((-0.069f * rate - 0.164f) * rate + 0.108f) * rate + 1.4f) * resonance;

    // Resonance takes from the tones below it.
    inputGain = 0.25f * feedback + 0.18f;
}

float MoogFilter::step (const Stages& stages, float input) noexcept
{
    const auto r = stages.rate, keep = 1.0f - r;
    const auto x = stages.inputGain * input - stages.feedback * lastStep;

    // Follows the power of the input, and presses down what is loud for long.
    saturation = juce::jlimit (-1.0f, 1.0f, saturationDecay * saturation + saturationGain * x * x);

    const auto last1 = s1, last2 = s2, last3 = s3, last4 = s4;
    s1 = keep * s1 + x * (0.5f * saturation * saturation + 1.0f - saturation) * r;
    s2 = keep * s2 + (0.3f * last1 + s1) * r;

    const auto middle = juce::jlimit (-1.0f, 1.0f, 0.3f * last2 + s2);
    s3 = keep * s3 + (1.0f - middle * middle / 3.0f) * middle * r;
    s4 = keep * s4 + (0.3f * last3 + s3) * r;

    return 0.3f * last4 + s4;
}

void MoogFilter::process (float* samples, int numSamples) noexcept
{
    if (numSamples <= 0)
        return;

    const auto wantedCoefficient = getCoefficient(), wantedResonance = 1.05f * juce::jlimit (0.00001f, 1.0f, resonance);

    if (! std::exchange (hasSounded, true))
    {
        currentCoefficient = wantedCoefficient;
        currentResonance = wantedResonance;
    }

    const auto coefficientStep = (wantedCoefficient - currentCoefficient) / static_cast<float> (numSamples);
    const auto resonanceStep = (wantedResonance - currentResonance) / static_cast<float> (numSamples);

    const auto isGliding = coefficientStep != 0.0f || resonanceStep != 0.0f;
    Stages stages (currentCoefficient, currentResonance, stepLength);

    for (int i = 0; i < numSamples; ++i)
    {
        if (isGliding)
            stages = Stages (currentCoefficient, currentResonance, stepLength);

        const auto halfStep = step (stages, lastInput);

        lastInput = samples[i] + noise->values[noiseIndex];
        noiseIndex = (noiseIndex + 1) % noise->values.size();

        const auto previous = std::exchange (lastStep, halfStep);
        const auto wholeStep = step (stages, lastInput);

        // Back to the single sample rate
        lastOutput = 0.57f * (halfStep + previous) + 0.19f * (lastHalfStep + wholeStep) - 0.52f * lastOutput;
        samples[i] = lastOutput;

        lastHalfStep = halfStep;
        lastStep = wholeStep;
        currentCoefficient += coefficientStep;
        currentResonance += resonanceStep;
    }
}

void MoogFilter::process (const float* source, float* destination, int numSamples) noexcept
{
    std::copy_n (source, std::max (0, numSamples), destination);
    process (destination, numSamples);
}

} // namespace icstdsp
