#include "core/modulation/TimeModulation.h"
#include <juce_audio_basics/juce_audio_basics.h>
#include "core/tree/Processor.h"

namespace orva
{

using Vector = juce::FloatVectorOperations;

void TimeModulation::prepareToModulate (double sampleRate, int)
{
    controlRate = sampleRate / samplesPerValue;
    intensityRampLength = static_cast<int> (controlRate * 0.05);
    intensityRamp.jumpTo (getIntensity());
}

bool TimeModulation::isInitialised()
{
    return getProcessor()->getSampleRate() > 0.0;
}

/** Turns octaves into frequency ratios: one straight line through the range, or its mean when the pitch doesn't rise. */
static void convertOctavesToRatios (float* values, int numValues) noexcept
{
    const auto first = std::exp2 (values[0]), last = std::exp2 (values[numValues - 1]);
    const auto rise = last - first;

    if (rise < 0.0003f)
    {
        Vector::fill (values, 0.5f * (first + last), numValues);
        return;
    }

    for (int i = 0; i < numValues; ++i)
        values[i] = first + static_cast<float> (i) * rise / static_cast<float> (numValues);
}

void TimeModulation::applyValuesToBuffer (float* destination, int startValue, int numValues) noexcept
{
    if (numValues <= 0)
        return;

    auto* values = getCalculatedValues() + startValue;
    destination += startValue;

    applyIntensity (values, numValues);

    if (getMode() == PitchMode)
        convertOctavesToRatios (values, numValues);

    if (getMode() == PanMode)
        Vector::add (destination, values, numValues);
    else
        Vector::multiply (destination, values, numValues);

    // What the modulator does, not what the whole chain does
    if (hasPlotter() && isCurrentVoiceLastStarted())
        plot (values, numValues);
}

void TimeModulation::applyIntensity (float* values, int numValues) noexcept
{
    if (getMode() != GainMode && isBipolar())
    {
        Vector::multiply (values, 2.0f, numValues);
        Vector::add (values, -1.0f, numValues);
    }

    // What the intensity takes away from a gain is filled up with 1.
    const auto restOfGain = [this] (float intensity) { return getMode() == GainMode ? 1.0f - intensity : 0.0f; };

    if (intensityRamp.getTarget() != getIntensity())
        intensityRamp.rampTo (getIntensity(), intensityRampLength);

    if (intensityRamp.isRamping())
    {
        for (int i = 0; i < numValues; ++i)
        {
            const auto intensity = intensityRamp.next();
            values[i] = values[i] * intensity + restOfGain (intensity);
        }

        return;
    }

    const auto intensity = intensityRamp.getCurrent();

    if (intensity != 1.0f)
    {
        Vector::multiply (values, intensity, numValues);
        Vector::add (values, restOfGain (intensity), numValues);
    }
}

} // namespace orva
