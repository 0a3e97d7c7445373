#include "dsp/convolution/ImpulseResponse.h"
#include "dsp/filters/MultiChannelFilter.h"
#include "dsp/filters/SimpleOnePoleSubType.h"

#include <numeric>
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

/** What a place between two samples takes of the hundred on either side, for many such places. */
struct SincTable
{
    static constexpr int numTaps = 200, numBefore = numTaps / 2 - 1, numPlaces = 256;

    SincTable()
    {
        for (int place = 0; place <= numPlaces; ++place)
            for (int tap = 0; tap < numTaps; ++tap)
            {
                const auto distance = juce::MathConstants<double>::pi * (tap - numBefore - static_cast<double> (place) / numPlaces);
                const auto window = 0.42 + 0.5 * std::cos (2.0 * distance / numTaps) + 0.08 * std::cos (4.0 * distance / numTaps);
                weights.push_back (static_cast<float> (distance != 0.0 ? std::sin (distance) / distance * window : 1.0));
            }
    }

    std::vector<float> weights;
};

/** At a higher rate there are more samples, which would sum up to more. So each gets smaller. */
static void resample (std::vector<float> samples, float* output, int numOutputs, double ratio)
{
    static const SincTable table;
    constexpr auto numTaps = SincTable::numTaps;

    if (ratio < 1.0)
        removeHighs (samples.data(), static_cast<int> (samples.size()), 0.45 * ratio, 1.0);

    // Stored projects have always heard their rooms up to half a sample beside the exact place.
    const auto numExtra = std::ceil (1.0 / ratio), start = numExtra + std::round (100.0 * ratio) / ratio - 100.0;
    samples.insert (samples.begin(), SincTable::numBefore + static_cast<size_t> (numExtra), 0.0f);
    samples.resize (samples.size() + numTaps + static_cast<size_t> (numExtra));

    for (int i = 0; i < numOutputs; ++i)
    {
        const auto position = start + i / ratio, place = (position - std::floor (position)) * SincTable::numPlaces;
        const auto share = static_cast<float> (place - std::floor (place));
        const auto* input = samples.data() + static_cast<size_t> (position);
        const auto* weights = table.weights.data() + static_cast<size_t> (place) * numTaps;
        std::array<float, 8> sums {};       // side by side

        for (size_t tap = 0; tap < numTaps; tap += sums.size())
            for (size_t k = 0; k < sums.size(); ++k)
                sums[k] += input[tap + k] * (weights[tap + k] + share * (weights[tap + k + numTaps] - weights[tap + k]));

        output[i] = std::accumulate (sums.begin(), sums.end(), 0.0f) / static_cast<float> (ratio);
    }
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
