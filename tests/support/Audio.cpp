#include "tests/support/Audio.h"
#include "tests/support/Reference.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>
#include <juce_audio_formats/juce_audio_formats.h>

namespace orva::test
{

Recording readWav (const juce::File& file)
{
    juce::WavAudioFormat format;
    std::unique_ptr<juce::AudioFormatReader> reader (format.createReaderFor (file.createInputStream().release(), true));
    Recording result;

    if (reader == nullptr)
    {
        FAIL_CHECK ("can't read " << file.getFullPathName().toStdString());
        return result;
    }

    const auto length = static_cast<int> (reader->lengthInSamples);
    result.sampleRate = reader->sampleRate;
    result.audio.setSize (static_cast<int> (reader->numChannels), length);
    reader->read (&result.audio, 0, length, 0, true, true);
    return result;
}

void writeWav (const juce::File& file, const juce::AudioBuffer<float>& audio, double sampleRate, int bitsPerSample)
{
    file.deleteFile();
    file.getParentDirectory().createDirectory();

    juce::WavAudioFormat format;
    auto stream = file.createOutputStream();
    std::unique_ptr<juce::AudioFormatWriter> writer (
        format.createWriterFor (stream.get(), sampleRate, static_cast<unsigned int> (audio.getNumChannels()), bitsPerSample, {}, 0));

    if (writer == nullptr)
    {
        FAIL_CHECK ("can't write " << file.getFullPathName().toStdString());
        return;
    }

    stream.release();
    writer->writeFromAudioSampleBuffer (audio, 0, audio.getNumSamples());
}

namespace
{
/** Empty when they are the same. */
juce::String describeDifference (const juce::AudioBuffer<float>& actual, const juce::AudioBuffer<float>& expected, double toleranceInDecibels)
{
    if (actual.getNumChannels() != expected.getNumChannels() || actual.getNumSamples() != expected.getNumSamples())
        return "it has " + juce::String (actual.getNumChannels()) + " channels of " + juce::String (actual.getNumSamples())
             + " samples instead of " + juce::String (expected.getNumChannels()) + " of " + juce::String (expected.getNumSamples());

    const auto tolerance = juce::Decibels::decibelsToGain (toleranceInDecibels, -1000.0);
    double largest = 0.0;
    int channelOfLargest = 0, sampleOfLargest = 0, first = -1;

    for (int channel = 0; channel < actual.getNumChannels(); ++channel)
    {
        for (int i = 0; i < actual.getNumSamples(); ++i)
        {
            const auto difference = std::abs (static_cast<double> (actual.getSample (channel, i)) - expected.getSample (channel, i));

            if (difference <= tolerance)
                continue;

            first = first < 0 ? i : juce::jmin (first, i);

            if (! (difference <= largest))      // also when it is not a number
            {
                largest = difference;
                channelOfLargest = channel;
                sampleOfLargest = i;
            }
        }
    }

    if (first < 0)
        return {};

    return "it differs from sample " + juce::String (first) + " on, most at sample " + juce::String (sampleOfLargest) + " of channel "
         + juce::String (channelOfLargest) + ": " + juce::String (juce::Decibels::gainToDecibels (largest, -200.0), 1) + " dB, allowed are "
         + juce::String (toleranceInDecibels, 1);
}
}

void checkSameAudio (const juce::AudioBuffer<float>& actual, const juce::AudioBuffer<float>& expected, double toleranceInDecibels)
{
    const auto difference = describeDifference (actual, expected, toleranceInDecibels).toStdString();
    CHECK_MESSAGE (difference.empty(), difference);
}

void checkAudio (const juce::AudioBuffer<float>& actual, double sampleRate, const juce::String& path, double toleranceInDecibels)
{
    checkAgainstReference (
        path,
        [&] (const juce::File& file) { writeWav (file, actual, sampleRate); },
        [&] (const juce::File& file) { return describeDifference (actual, readWav (file).audio, toleranceInDecibels); });
}

} // namespace orva::test
