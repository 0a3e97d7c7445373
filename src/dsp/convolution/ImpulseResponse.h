#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** How the recording of a room, or of a loudspeaker, becomes an impulse to convolve with. */
struct ImpulseSettings
{
    double sampleRate = 44100.0;    // of the sound that it is for
    float damping = 1.0f;           // the level that remains at its end
    float highCut = 20000.0f;       // Hz; the end of the impulse has lost what is above, its beginning keeps all
};

/** Makes an impulse of two channels and of the same loudness at every sample rate; both are alike when the recording is mono.
    Fails, and says why, when the recording can't be used. It takes a while and allocates.

    @param recordingRate   0 or less when it isn't known: then the recording is taken as it is */
juce::Result makeImpulse (const juce::AudioBuffer<float>& recording, juce::Range<int> range, double recordingRate,
                          const ImpulseSettings&, juce::AudioBuffer<float>& impulse);

} // namespace orva
