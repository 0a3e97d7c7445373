#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace host
{

/** Integrated loudness in LUFS after ITU-R BS.1770: frequency-weighted, without the quiet passages.
    Returns -70 for silence. All channels count alike. */
double measureLoudness (const juce::AudioBuffer<float>&, double sampleRate);

} // namespace host
