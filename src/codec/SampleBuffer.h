#pragma once

#include "codec/FixedChannel.h"
#include "codec/NormalisedRanges.h"
#include <juce_audio_basics/juce_audio_basics.h>

namespace olac
{

/** The audio that the streaming sampler and the codec hand to each other.

    It holds either floats, or up to two channels of 16-bit samples, which take half the memory. Quiet passages of
    16-bit samples may be stored scaled up by a power of two; `normalisedRanges` says which. Full scale is 32767.

    A buffer is used by one thread at a time, or by many that only read. */
class SampleBuffer
{
public:
    /** An empty buffer. The storage mode stays as it is chosen here. */
    explicit SampleBuffer (bool useFloatingPoint = true) noexcept;
    SampleBuffer (bool useFloatingPoint, int numChannels, int numSamples);

    /** A float buffer made like a copy of an AudioBuffer: one that refers to outside memory is referred to as well. */
    explicit SampleBuffer (const juce::AudioBuffer<float>& source);

    /** A 16-bit buffer over the memory of one or two channels that the caller keeps alive. */
    SampleBuffer (int16_t* const* channels, int numChannels, int numSamples);

    /** The same samples as those of another buffer, which the caller keeps alive. */
    static SampleBuffer referTo (const SampleBuffer&);

    // A buffer that was moved from may only be destroyed or assigned to.
    SampleBuffer (SampleBuffer&&) = default;
    SampleBuffer& operator= (SampleBuffer&&) = default;

    int getNumChannels() const noexcept         { return numChannels; }
    int getNumSamples() const noexcept          { return numSamples; }
    bool isFloatingPoint() const noexcept       { return floatingPoint; }

    /** Drops the samples. New 16-bit samples are silent; when memory is short, a 16-bit channel ends up without samples
        and `hasSamples` tells so, while a float buffer throws std::bad_alloc. */
    void setSize (int newNumChannels, int newNumSamples);
    bool hasSamples() const noexcept;

    /** The samples of a channel from an index on, or null where there are none. Ask for the type that the buffer holds. */
    const float* getFloatSamples (int channel, int index = 0) const noexcept;
    float* getFloatSamples (int channel, int index = 0) noexcept;
    const int16_t* getFixedSamples (int channel, int index = 0) const noexcept;
    int16_t* getFixedSamples (int channel, int index = 0) noexcept;

    /** The storage of the float mode, for JUCE's readers. */
    juce::AudioBuffer<float>& getFloatStorage() noexcept    { return floatStorage; }

    void clear();
    void clear (int startSample, int numToClear);

    /** Makes room for all the ranges that filling the buffer can add, so that decoding into it needs no memory. */
    void prepareNormalisation();

    /** Writes float samples of a 16-bit buffer, with the scaling taken out, to one or two destinations. */
    void convertToFloatWithNormalisation (float* const* dest, int numDestChannels, int startSample, int numToConvert) const;

    /** The factors that turn the 16-bit samples of each channel into the same floats, for readers without a copy. They hold up to, not
        including, a sample. */
    struct Factors
    {
        float left, right;
        int end;
    };

    Factors findFactors (int startSample) const noexcept;

    /** Takes the scaling out of the 16-bit samples themselves, which costs quiet passages their extra precision. */
    void flattenNormalisation();

    /** Copies samples with their scaling from one buffer to another. Buffers of different storage modes stay as they are. */
    static void copy (SampleBuffer& dest, const SampleBuffer& source, int destStart, int sourceStart, int numToCopy);

    /** Fades the first samples of a channel. A 16-bit ramp reaches endGain on its last sample, a float ramp one later. */
    void applyGainRamp (int channel, int numToChange, float startGain, float endGain);

    /** Forgets the scaling of the samples from start up to, not including, end. When both are equal, all of it. */
    void removeNormalisedRange (int start, int end);

    NormalisedRanges normalisedRanges;

    /** The data of one channel stand for both outputs: only the left samples and shifts count. */
    bool singleChannelData = false;

private:
    bool isRightFedByLeft() const noexcept                  { return singleChannelData || numChannels < 2; }

    int numChannels = 0, numSamples = 0;
    bool floatingPoint;
    juce::AudioBuffer<float> floatStorage;
    FixedChannel fixedChannels[2];
};

} // namespace olac
