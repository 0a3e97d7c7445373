#pragma once

#include "ui/widgets/analysers/AudioAnalyserComponent.h"

namespace orva
{

/** Draws the waveform of a signal, the left channel above the right one. */
class Oscilloscope : public AudioAnalyserComponent
{
public:
    using AudioAnalyserComponent::AudioAnalyserComponent;

protected:
    bool update (const juce::AudioBuffer<float>&, double sampleRate) override;
    void draw (juce::Graphics&) override;

private:
    juce::Path waveforms;
};

} // namespace orva
