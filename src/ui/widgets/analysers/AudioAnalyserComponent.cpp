/*
 * Reads the latest signal on each timer tick while the component is showing, limits it and hands
 * it to update, whose answer decides on a repaint. A resize takes the same path at once. paint
 * calls draw only while the last read gave samples.
 */
#include "ui/widgets/analysers/AudioAnalyserComponent.h"

#include "base/data/FloatSanitizers.h"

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

/** JUCE writes outside of its memory when it draws what lies far outside of the picture. */
static void limitSignal (juce::AudioBuffer<float>& signal)
{
    // About 24 dB above full scale, so ordinary levels pass unchanged.
    constexpr auto loudest = 16.0f;

    for (int channel = 0; channel < signal.getNumChannels(); ++channel)
    {
        auto* samples = signal.getWritePointer (channel);
        FloatSanitizers::sanitizeValues (samples, signal.getNumSamples());
        juce::FloatVectorOperations::clip (samples, samples, -loudest, loudest, signal.getNumSamples());
    }
}

void AudioAnalyserComponent::refresh()
{
    const auto input = getInput();
    // The sample count is checked last, because read is what fills the signal.
    const auto hadSignal = std::exchange (hasSignal, input.buffer != nullptr && input.buffer->read (signal) && signal.getNumSamples() > 0);
    limitSignal (signal);

    // Losing the signal repaints once without calling update, which wipes the old picture.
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
