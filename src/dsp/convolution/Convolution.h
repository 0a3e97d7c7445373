#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <juce_audio_basics/juce_audio_basics.h>
#include "dsp/convolution/MultithreadedConvolver.h"

namespace orva
{

/** Convolves channels with an impulse that other threads exchange while it sounds: the old one fades out, then the new one
    fades in. The audio thread never waits for them, and nothing is built or freed on it. */
class Convolution
{
public:
    struct Settings
    {
        int numChannels = 2;
        int blockSize = 512;                // the usual one; others work too
        unsigned int fftType = 0;           // see audiofft::createFFT
        bool useBackgroundThread = false;   // for the later part of the impulse
    };

    // Any thread but the audio thread

    /** The channels of the impulse are taken in turn. One without samples leaves silence. */
    void setImpulse (const juce::AudioBuffer<float>&, const Settings&);

    /** Frees the previous impulse. False as long as it may still sound. */
    bool freePreviousImpulse();

    /** Called on the audio thread when it doesn't any more. */
    std::function<void()> previousImpulseEnded = [] {};

    void setUseBackgroundThread (bool);

    // Any thread

    /** Fades out or in. While it is off it costs nothing. */
    void setEnabled (bool shouldBeEnabled) noexcept     { enabled = shouldBeEnabled; }

    // Audio thread

    void prepare (double sampleRate) noexcept;

    /** Replaces what is in the channels. Those beyond the number in the settings stay as they are.
        @returns false when nothing sounds: then the channels are silent */
    bool process (float* const* channels, int numChannels, int numSamples) noexcept;

    /** Forgets the sound, keeps the impulse. */
    void reset() noexcept;

    /** After a silence, nothing has to fade: the newest impulse is heard at once. */
    void skipFades() noexcept;

private:
    using Convolvers = std::vector<std::unique_ptr<MultithreadedConvolver>>;

    void takeNewImpulse() noexcept;
    static void applyFade (juce::SmoothedValue<float>&, float* const* channels, size_t numChannels, int numSamples) noexcept;

    juce::CriticalSection writerLock;       // writers only
    juce::SpinLock exchangeLock;            // held for an exchange of pointers; the audio thread only tries it
    std::unique_ptr<Convolvers> current, other;    // the other one is new, or was replaced
    std::atomic<bool> isOtherNew { false }, enabled { true };

    // Audio thread
    juce::SmoothedValue<float> fade { 0.0f }, inputFade { 0.0f };
};

} // namespace orva
