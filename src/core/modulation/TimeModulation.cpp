#include "core/modulation/TimeModulation.h"
#include <juce_audio_basics/juce_audio_basics.h>
#include "core/tree/Processor.h"

namespace orva
{

using Vector = juce::FloatVectorOperations;

void TimeModulation::prepareToModulate (double sampleRate, int)
{
    controlRate = sampleRate / samplesPerValue;
    setIntensityGlide (0.05);
    skipFade();
}

void TimeModulation::skipFade()
{
    takeIntensity();
    bypassRamp.jumpTo (getProcessor()->isOff() ? 0.0f : 1.0f);
}

bool TimeModulation::takeIntensity() noexcept
{
    const auto before = intensityRamp.getCurrent();
    intensityRamp.jumpTo (getIntensity());
    bypassRamp.jumpTo (1.0f);
    return intensityRamp.getCurrent() != before;
}

bool TimeModulation::isInitialised()
{
    return getProcessor()->getSampleRate() > 0.0;
}

/** Turns octaves into frequency ratios. Mostly, the pitch rests. */
static void convertOctavesToRatios (float* values, int numValues) noexcept
{
    auto octaves = values[0], ratio = std::exp2 (octaves);

    for (int i = 0; i < numValues; ++i)
    {
        if (values[i] != octaves)
        {
            octaves = values[i];
            ratio = std::exp2 (octaves);
        }

        values[i] = ratio;
    }
}

void TimeModulation::applyValuesToBuffer (float* destination, int startValue, int numValues) noexcept
{
    if (numValues <= 0)
        return;

    auto* values = getCalculatedValues() + startValue;
    destination += startValue;

    applyIntensity (values, blockDepths != nullptr ? blockDepths + startValue : nullptr, numValues);

    if (getMode() == PitchMode)
        convertOctavesToRatios (values, numValues);

    if (getMode() == PanMode)
        Vector::add (destination, values, numValues);
    else
        Vector::multiply (destination, values, numValues);

    // The plotter shows this modulator, not the whole chain.
    if (hasPlotter() && isCurrentVoiceLastStarted())
        plot (values, numValues);
}

void TimeModulation::applyIntensity (float* values, float* depths, int numValues) noexcept
{
    if (getMode() != GainMode && isBipolar())
    {
        Vector::multiply (values, 2.0f, numValues);
        Vector::add (values, -1.0f, numValues);
    }

    // A gain of intensity I is 1 - I plus I times the value.
    const auto restOfGain = [this] (float intensity) { return getMode() == GainMode ? 1.0f - intensity : 0.0f; };

    if (! waitsForChain())
    {
        intensityRamp.follow (getIntensity(), rampLength);
        bypassRamp.follow (getProcessor()->isOff() ? 0.0f : 1.0f, rampLength);
    }

    if (intensityRamp.isRamping() || bypassRamp.isRamping() || depths != nullptr)
    {
        for (int i = 0; i < numValues; ++i)
        {
            const auto presence = bypassRamp.next(), intensity = presence * intensityRamp.next();
            values[i] = values[i] * intensity + restOfGain (intensity);

            if (depths != nullptr)
                depths[i] *= presence;
        }

        return;
    }

    const auto intensity = bypassRamp.getCurrent() * intensityRamp.getCurrent();

    if (intensity != 1.0f)
    {
        Vector::multiply (values, intensity, numValues);
        Vector::add (values, restOfGain (intensity), numValues);
    }
}

} // namespace orva
