#pragma once

#include "ui/widgets/analysers/AudioAnalyserComponent.h"

namespace orva
{

/** Shows how wide a stereo signal is: a mono signal is a vertical line. The last pictures fade away. */
class Goniometer : public AudioAnalyserComponent
{
public:
    using AudioAnalyserComponent::AudioAnalyserComponent;

protected:
    bool update (const juce::AudioBuffer<float>&, double sampleRate) override;
    void draw (juce::Graphics&) override;

private:
    static constexpr size_t numDots = 128, numFrames = 6;
    using Frame = std::array<juce::Point<float>, numDots>;     ///< from 0 to 1 in the square

    juce::Rectangle<int> getSquare() const;

    std::array<Frame, numFrames> frames {};
    size_t newest = 0;
};

} // namespace orva
