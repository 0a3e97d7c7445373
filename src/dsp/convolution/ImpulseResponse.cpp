#include "dsp/convolution/ImpulseResponse.h"
#include "dsp/filters/MultiChannelFilter.h"
#include "dsp/filters/SimpleOnePoleSubType.h"

#include <juce_dsp/juce_dsp.h>

namespace orva
{

static constexpr double longestImpulse = 60.0;    // seconds

static bool isFinite (const juce::AudioBuffer<float>& audio)
{
    for (int c = 0; c < audio.getNumChannels(); ++c)
        if (const auto* samples = audio.getReadPointer (c); ! std::all_of (samples, samples + audio.getNumSamples(), [] (float x) { return std::isfinite (x); }))
            return false;

    return true;
}

/** Removes frequencies that the lower sample rate can't hold: they would come back as other tones. */
static void removeHighs (float* samples, int numSamples, double cutOff, double sampleRate)
{
    for (const auto& coefficients : juce::dsp::FilterDesign<float>::designIIRLowpassHighOrderButterworthMethod (static_cast<float> (cutOff), sampleRate, 8))
    {
        juce::dsp::IIR::Filter<float> filter (coefficients);

        for (int i = 0; i < numSamples; ++i)
            samples[i] = filter.processSample (samples[i]);
    }
}

/** At a higher rate there are more samples, which would sum up to more. So each gets smaller. */
static void resample (std::vector<float> samples, float* output, int numOutputs, double ratio)
{
    juce::WindowedSincInterpolator interpolator;
    const auto latency = juce::roundToInt (interpolator.getBaseLatency() * ratio);

    if (ratio < 1.0)
        removeHighs (samples.data(), static_cast<int> (samples.size()), 0.45 * ratio, 1.0);

    // The interpolator reads a little beyond the last sample that it needs.
    std::vector<float> resampled (static_cast<size_t> (latency + numOutputs));
    samples.resize (samples.size() + static_cast<size_t> (2.0f * interpolator.getBaseLatency() + 2.0 / ratio) + 2);
    interpolator.process (1.0 / ratio, samples.data(), resampled.data(), static_cast<int> (resampled.size()));
    juce::FloatVectorOperations::copyWithMultiply (output, resampled.data() + latency, static_cast<float> (1.0 / ratio), numOutputs);
}

static void dampen (juce::AudioBuffer<float>& impulse, float endLevel)
{
    const auto length = static_cast<float> (impulse.getNumSamples());

    for (int i = 0; i < impulse.getNumSamples(); ++i)
    {
        const auto level = std::exp (-4.0f * static_cast<float> (i) / length) * (1.0f - endLevel) + endLevel;

        for (int c = 0; c < impulse.getNumChannels(); ++c)
            impulse.getWritePointer (c)[i] *= level;
    }
}

/** Air and walls swallow the highs first: the cut-off falls from 20 kHz. */
static void cutHighs (juce::AudioBuffer<float>& impulse, double sampleRate, float frequency)
{
    constexpr auto highest = 20000.0, chunkSize = 64.0;
    const auto lowestFactor = juce::jlimit (20.0, highest, static_cast<double> (frequency)) / highest;
    MultiChannelFilter<SimpleOnePoleSubType> filters[2];

    for (auto& filter : filters)
    {
        filter.setType (0);
        filter.setSampleRate (sampleRate);
        filter.setFrequency (highest);
        filter.reset();

        for (int start = 0; start < impulse.getNumSamples(); start += static_cast<int> (chunkSize))
        {
            FilterRenderData data { impulse, start, juce::jmin (static_cast<int> (chunkSize), impulse.getNumSamples() - start) };
            data.frequencyModulation = std::exp (-8.0 * start / impulse.getNumSamples()) * (1.0 - lowestFactor) + lowestFactor;
            filter.processBlock (data);
        }
    }
}

juce::Result makeImpulse (const juce::AudioBuffer<float>& recording, juce::Range<int> range, double recordingRate,
                          const ImpulseSettings& settings, juce::AudioBuffer<float>& impulse)
{
    range = range.isEmpty() ? juce::Range<int> (0, recording.getNumSamples()) : range.getIntersectionWith ({ 0, recording.getNumSamples() });
    const auto ratio = recordingRate > 0.0 && settings.sampleRate > 0.0 ? settings.sampleRate / recordingRate : 1.0;
    const auto length = range.getLength() * ratio;

    if (recording.getNumChannels() == 0 || length < 1.0)
        return juce::Result::fail ("it holds no sound");

    if (length > longestImpulse * juce::jmax (44100.0, settings.sampleRate))
        return juce::Result::fail ("it is longer than a minute");

    if (! isFinite (recording))
        return juce::Result::fail ("it is damaged");

    impulse.setSize (2, static_cast<int> (std::nearbyint (length)));

    for (int c = 0; c < 2; ++c)
    {
        const auto* samples = recording.getReadPointer (juce::jmin (c, recording.getNumChannels() - 1), range.getStart());

        if (ratio == 1.0)
            impulse.copyFrom (c, 0, samples, range.getLength());
        else
            resample ({ samples, samples + range.getLength() }, impulse.getWritePointer (c), impulse.getNumSamples(), ratio);
    }

    if (settings.damping != 1.0f)
        dampen (impulse, settings.damping);

    if (settings.highCut != 20000.0f)
        cutHighs (impulse, settings.sampleRate, settings.highCut);

    return juce::Result::ok();
}

} // namespace orva
