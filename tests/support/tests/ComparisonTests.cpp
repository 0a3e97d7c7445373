#include "tests/support/Audio.h"
#include "tests/support/Pictures.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace orva::test;

TEST_CASE ("recordings and pictures compare as equal only when they are")
{
    juce::AudioBuffer<float> audio (2, 100);
    audio.clear();
    audio.setSample (1, 50, 1.5f);

    const auto file = testHome().getChildFile ("a/b.wav");
    writeWav (file, audio, 48000.0);
    const auto read = readWav (file);
    CHECK (read.sampleRate == 48000.0);
    checkSameAudio (read.audio, audio);

    juce::Image picture (juce::Image::ARGB, 10, 10, true), other (juce::Image::ARGB, 10, 10, true);
    checkSamePicture (picture, other);
    other.setPixelAt (3, 4, juce::Colours::red);
    checkSamePicture (picture, other, { .differingPixels = 0.01 });
}

TEST_CASE ("differing audio fails" * doctest::should_fail())
{
    juce::AudioBuffer<float> a (1, 4), b (1, 4);
    a.clear();
    b.clear();
    b.setSample (0, 2, 0.001f);
    checkSameAudio (a, b, -70.0);
}

TEST_CASE ("a differing picture fails" * doctest::should_fail())
{
    juce::Image a (juce::Image::ARGB, 10, 10, true), b (juce::Image::ARGB, 10, 10, true);
    b.setPixelAt (3, 4, juce::Colours::red);
    checkSamePicture (a, b);
}
