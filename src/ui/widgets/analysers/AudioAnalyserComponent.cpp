#include "ui/widgets/analysers/AudioAnalyserComponent.h"

namespace orva
{

AudioAnalyserComponent::AudioAnalyserComponent (std::function<Input()> f) : getInput (std::move (f))
{
    setColour (backgroundColour, juce::Colour());
    setColour (fillColour, juce::Colour (0xff555555));
    setColour (lineColour, juce::Colour (0xff555555));
    startTimer (30);
}

void AudioAnalyserComponent::timerCallback()
{
    if (isShowing())
        refresh();
}

void AudioAnalyserComponent::refresh()
{
    const auto input = getInput();
    const auto hadSignal = std::exchange (hasSignal, input.buffer != nullptr && input.buffer->read (signal) && signal.getNumSamples() > 0);

    if ((hasSignal && update (signal, input.sampleRate > 0.0 ? input.sampleRate : 44100.0)) || hadSignal != hasSignal)
        repaint();
}

void AudioAnalyserComponent::paint (juce::Graphics& g)
{
    g.fillAll (findColour (backgroundColour));

    if (hasSignal)
        draw (g);
}

} // namespace orva
