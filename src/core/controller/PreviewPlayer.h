#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include "base/threads/AudioSlot.h"

namespace orva
{

/** Plays one buffer over the instrument, so that a user can hear a file before choosing it. */
class PreviewPlayer
{
public:
    /** Not on the audio thread. Replaces what plays; the speed is the file's sample rate by the instrument's. */
    void play (const juce::AudioBuffer<float>&, double speed = 1.0);

    /** Any thread: fades out within a few blocks. */
    void stop() noexcept    { stopping = true; }

    /** Audio thread: adds the next samples to the first two channels. */
    void render (juce::AudioBuffer<float>&) noexcept;

private:
    struct Preview
    {
        juce::AudioBuffer<float> audio;
        int position = 0;
        float gain = 1.0f;
    };

    AudioSlot<Preview> preview;
    std::atomic<bool> stopping { false };
};

} // namespace orva
