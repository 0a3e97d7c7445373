#pragma once

#include <functional>
#include <memory>
#include <vector>
#include <juce_audio_formats/juce_audio_formats.h>

namespace orva
{

/** The outline of one or two channels of audio: the lowest and highest value of each of its short sections. It is all that a
    drawing needs, however long the audio is. */
struct AudioPeaks
{
    using ShouldStop = std::function<bool()>;

    /** Both read the whole audio, and give null when they are told to stop or memory runs out. */
    static std::shared_ptr<const AudioPeaks> create (const juce::AudioBuffer<float>&, const ShouldStop&);
    static std::shared_ptr<const AudioPeaks> create (juce::AudioFormatReader&, const ShouldStop&);

    bool isStereo() const noexcept      { return channels.size() > 1; }

    /** The closed outline of a channel, as wide as the area and around its middle. At full level it fills the area, as it does
        at any level when it is to be stretched. */
    juce::Path createPath (size_t channel, juce::Rectangle<float> area, bool stretch) const;

    std::vector<std::vector<juce::Range<float>>> channels;

private:
    AudioPeaks (int numChannels, juce::int64 numSamples);
    void add (const juce::AudioBuffer<float>&, int numSamples);

    juce::int64 samplesPerPeak;
};

} // namespace orva
