#include "codec/SampleBuffer.h"

namespace olac
{

static constexpr auto fullScale = 32767.0f;

static void multiplyByShift (float* samples, int numSamples, int shift) noexcept
{
    if (shift != 0)
        juce::FloatVectorOperations::multiply (samples, 1.0f / (float) (1 << shift), numSamples);
}

SampleBuffer::SampleBuffer (bool useFloatingPoint) noexcept
    : floatingPoint (useFloatingPoint)
{
}

SampleBuffer::SampleBuffer (bool useFloatingPoint, int channels, int samples)
    : floatingPoint (useFloatingPoint)
{
    setSize (channels, samples);
}

SampleBuffer::SampleBuffer (const juce::AudioBuffer<float>& source)
    : singleChannelData (source.getNumChannels() == 1),
      numChannels (source.getNumChannels()),
      numSamples (source.getNumSamples()),
      floatingPoint (true),
      floatStorage (source)
{
}

SampleBuffer::SampleBuffer (int16_t* const* channels, int channelCount, int samples)
    : singleChannelData (channelCount == 1),
      numChannels (channelCount),
      numSamples (samples),
      floatingPoint (false)
{
    jassert (channelCount == 1 || channelCount == 2);

    for (int i = 0; i < channelCount; ++i)
        fixedChannels[i].referTo (channels[i], samples);
}

SampleBuffer SampleBuffer::referTo (const SampleBuffer& source)
{
    if (source.floatingPoint)
        return SampleBuffer (juce::AudioBuffer<float> (const_cast<float* const*> (source.floatStorage.getArrayOfReadPointers()), source.numChannels, source.numSamples));

    int16_t* const channels[] { source.fixedChannels[0].getSamples(), source.fixedChannels[1].getSamples() };

    SampleBuffer result (channels, source.numChannels, source.numSamples);
    result.singleChannelData = source.singleChannelData;
    result.normalisedRanges = source.normalisedRanges;
    return result;
}

void SampleBuffer::setSize (int newNumChannels, int newNumSamples)
{
    // Without enough memory it stays empty. The storage would go on pointing to what it has just freed.
    numChannels = numSamples = 0;

    if (floatingPoint)
    {
        floatStorage = {};
        floatStorage.setSize (newNumChannels, newNumSamples);
    }

    numChannels = newNumChannels;
    numSamples = newNumSamples;

    if (floatingPoint)
        return;

    jassert (numChannels <= 2);
    fixedChannels[0].setSize (numSamples);
    fixedChannels[1].setSize (numChannels >= 2 ? numSamples : 0);
}

bool SampleBuffer::hasSamples() const noexcept
{
    if (numSamples <= 0 || numChannels <= 0)
        return false;

    return floatingPoint || (fixedChannels[0].getSize() > 0 && (numChannels < 2 || fixedChannels[1].getSize() > 0));
}

const float* SampleBuffer::getFloatSamples (int channel, int index) const noexcept
{
    jassert (floatingPoint);
    return index < numSamples ? floatStorage.getReadPointer (channel, index) : nullptr;
}

float* SampleBuffer::getFloatSamples (int channel, int index) noexcept
{
    jassert (floatingPoint);
    return index < numSamples ? floatStorage.getWritePointer (channel, index) : nullptr;
}

const int16_t* SampleBuffer::getFixedSamples (int channel, int index) const noexcept
{
    jassert (! floatingPoint);
    return fixedChannels[channel].getSamples (index);
}

int16_t* SampleBuffer::getFixedSamples (int channel, int index) noexcept
{
    jassert (! floatingPoint);
    return fixedChannels[channel].getSamples (index);
}

void SampleBuffer::clear()
{
    if (floatingPoint)
    {
        floatStorage.clear();
        return;
    }

    for (auto& channel : fixedChannels)
        std::fill_n (channel.getSamples(), channel.getSize(), int16_t {});

    normalisedRanges.clear();
}

void SampleBuffer::clear (int startSample, int numToClear)
{
    if (numToClear <= 0)
        return;

    if (floatingPoint)
    {
        floatStorage.clear (startSample, numToClear);
        return;
    }

    for (auto& channel : fixedChannels)
        if (auto* samples = channel.getSamples (startSample))
            std::fill_n (samples, juce::jmin (numToClear, channel.getSize() - startSample), int16_t {});

    normalisedRanges.remove (startSample, startSample + numToClear);
}

void SampleBuffer::prepareNormalisation()
{
    constexpr auto samplesPerRange = 1024;
    normalisedRanges.reserve ((size_t) (numSamples / samplesPerRange + 3));
}

void SampleBuffer::convertToFloatWithNormalisation (float* const* dest, int numDestChannels, int startSample, int numToConvert) const
{
    jassert (! floatingPoint && startSample >= 0 && startSample + numToConvert <= numSamples);

    for (int channel = 0; channel < juce::jmin (2, numDestChannels); ++channel)
    {
        const auto isLeft = channel == 0 || isRightFedByLeft();

        if (channel == 1 && isLeft)
        {
            juce::FloatVectorOperations::copy (dest[1], dest[0], numToConvert);
            continue;
        }

        const auto* source = getFixedSamples (channel, startSample);

        if (source == nullptr)
        {
            juce::FloatVectorOperations::clear (dest[channel], numToConvert);
            continue;
        }

        for (int i = 0; i < numToConvert; ++i)
            dest[channel][i] = (float) source[i] * (1.0f / fullScale);

        for (const auto& range : normalisedRanges)
        {
            const auto part = range.clippedTo (startSample, startSample + numToConvert);

            if (part.start < part.end)
                multiplyByShift (dest[channel] + (part.start - startSample), part.end - part.start,
                                 isLeft ? part.leftShift : part.rightShift);
        }
    }
}

SampleBuffer::Factors SampleBuffer::findFactors (int startSample) const noexcept
{
    constexpr auto unscaled = 1.0f / fullScale;
    auto end = numSamples;

    for (const auto& range : normalisedRanges)
    {
        if (range.start > startSample)
            end = juce::jmin (end, range.start);
        else if (range.end > startSample)
            return { unscaled / (float) (1 << range.leftShift), unscaled / (float) (1 << (isRightFedByLeft() ? range.leftShift : range.rightShift)), range.end };
    }

    return { unscaled, unscaled, end };
}

void SampleBuffer::removeNormalisedRange (int start, int end)
{
    if (start == end)
        normalisedRanges.clear();
    else
        normalisedRanges.remove (start, end);
}

void SampleBuffer::flattenNormalisation()
{
    if (floatingPoint || ! hasSamples())
        return;

    juce::AudioBuffer<float> converted (numChannels, numSamples);
    convertToFloatWithNormalisation (converted.getArrayOfWritePointers(), numChannels, 0, numSamples);

    for (int channel = 0; channel < numChannels; ++channel)
        std::transform (converted.getReadPointer (channel), converted.getReadPointer (channel) + numSamples,
                        getFixedSamples (channel), [] (float value) { return (int16_t) (value * fullScale); });

    normalisedRanges.clear();
}

void SampleBuffer::copy (SampleBuffer& dest, const SampleBuffer& source, int destStart, int sourceStart, int numToCopy)
{
    if (numToCopy <= 0 || dest.floatingPoint != source.floatingPoint)
        return;

    jassert (&dest != &source);
    jassert (destStart >= 0 && destStart + numToCopy <= dest.numSamples);
    jassert (sourceStart >= 0 && sourceStart + numToCopy <= source.numSamples);

    if (dest.floatingPoint)
    {
        for (int channel = 0; channel < juce::jmin (2, dest.numChannels); ++channel)
            dest.floatStorage.copyFrom (channel, destStart, source.floatStorage,
                                        channel < source.numChannels ? channel : 0, sourceStart, numToCopy);
        return;
    }

    const auto rightIsFedByLeft = source.isRightFedByLeft();

    for (int channel = 0; channel < juce::jmin (2, dest.numChannels); ++channel)
    {
        const auto* from = source.getFixedSamples (rightIsFedByLeft ? 0 : channel, sourceStart);
        auto* to = dest.getFixedSamples (channel, destStart);

        if (from != nullptr && to != nullptr)
            std::copy_n (from, numToCopy, to);
    }

    dest.normalisedRanges.remove (destStart, destStart + numToCopy);

    for (const auto& range : source.normalisedRanges)
    {
        auto part = range.clippedTo (sourceStart, sourceStart + numToCopy);
        part.start += destStart - sourceStart;
        part.end += destStart - sourceStart;

        // The copied left samples bring their own scaling to the right channel.
        if (rightIsFedByLeft && dest.numChannels > 1)
            part.rightShift = part.leftShift;

        dest.normalisedRanges.add (part);
    }
}

void SampleBuffer::applyGainRamp (int channel, int numToChange, float startGain, float endGain)
{
    if (floatingPoint)
    {
        floatStorage.applyGainRamp (channel, 0, numToChange, startGain, endGain);
        return;
    }

    if (! juce::isPositiveAndBelow (channel, numChannels))
        return;

    auto* samples = getFixedSamples (channel);
    const auto lastIndex = (float) juce::jmax (1, numToChange - 1);

    for (int i = 0; i < juce::jmin (numToChange, fixedChannels[channel].getSize()); ++i)
        samples[i] = (int16_t) ((float) samples[i] * (startGain + (float) i * (endGain - startGain) / lastIndex));
}

} // namespace olac
