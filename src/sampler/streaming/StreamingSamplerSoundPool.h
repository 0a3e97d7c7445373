#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

namespace orva
{

/** The pool of streaming sounds, as they see it: the audio formats, and the count of the files that they hold open. */
class StreamingSamplerSoundPool
{
public:
    StreamingSamplerSoundPool();
    virtual ~StreamingSamplerSoundPool() = default;

    /** Both are called by any thread but the audio thread. */
    virtual void increaseNumOpenFileHandles();
    virtual void decreaseNumOpenFileHandles();

    int getNumOpenFileHandles() const noexcept      { return numOpenFileHandles.load(); }

    juce::AudioFormatManager audioFormats;

private:
    std::atomic<int> numOpenFileHandles { 0 };

    JUCE_DECLARE_NON_COPYABLE (StreamingSamplerSoundPool)
};

} // namespace orva
