#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

/*  Audio files for developer tests. */

namespace olac
{

/** Decodes a whole WAV, AIFF, FLAC or Ogg file from memory into the buffer. `speed` receives how many times faster than
    real time that was, and the standard error stream tells it. Throws a juce::String when the file can't be read. */
void decodeBenchmark (juce::AudioBuffer<float>& result, const juce::File& file, double& speed);

/** Saves a buffer as a 16-bit WAV file at 44100 Hz. A name that begins with "/" or "~" is a path; any other one, or
    "dump.wav" with the next free number for an empty one, is a file in the folder "orva-dumps" for temporary files. */
void dumpToWavFile (const juce::AudioBuffer<float>& buffer, const juce::String& fileName);

} // namespace olac
