#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva::test
{

struct Recording
{
    juce::AudioBuffer<float> audio;
    double sampleRate = 0.0;
};

/** Reads a WAV file; fails the test when it can't. */
Recording readWav (const juce::File&);

/** 32 bits are floats: reading gives the same numbers. */
void writeWav (const juce::File&, const juce::AudioBuffer<float>&, double sampleRate, int bitsPerSample = 32);

/** Fails the test when the recordings differ in length or channels, or anywhere by more than that (in dB of full scale;
    the default lets pass only what rounding explains). */
void checkSameAudio (const juce::AudioBuffer<float>& actual, const juce::AudioBuffer<float>& expected, double toleranceInDecibels = -120.0);

/** Compares with a committed recording, such as "core/data/chord.wav", and leaves the actual one in `out/` when it
    differs. Run the program with ORVA_ACCEPT=1 to make or replace the committed one. */
void checkAudio (const juce::AudioBuffer<float>& actual, double sampleRate, const juce::String& pathBelowTests, double toleranceInDecibels = -90.0);

} // namespace orva::test
