#include "studio/playground/CallbackStateComponent.h"

namespace snex::jit
{

CallbackStateComponent::CallbackStateComponent()
{
    orva::MarkdownStyleData style;
    style.fontSize = 14.0f;
    renderer.setStyleData (style);
}

void CallbackStateComponent::initialised (const CallbackCollection& callbacks)
{
    bestFrameCallback = callbacks.bestCallback[0];
    bestBlockCallback = callbacks.bestCallback[1];
    triggerAsyncUpdate();
}

void CallbackStateComponent::prepare (double rate, int size, int channels)
{
    sampleRate = rate;
    blockSize = size;
    numChannels = channels;
    triggerAsyncUpdate();
}

void CallbackStateComponent::setFrameProcessing (bool isPerFrame)
{
    frameProcessing = isPerFrame;
    updateText();
}

void CallbackStateComponent::updateText()
{
    static constexpr const char* names[] { "processChannel()", "processFrame()", "processSample()" };
    const int used = frameProcessing ? bestFrameCallback : bestBlockCallback;

    renderer.setNewText ("**Samplerate**: " + juce::String (sampleRate.load(), 1) + "  **Blocksize**: " + juce::String (blockSize.load())
                         + "  **NumChannels**: " + juce::String (numChannels.load()) + "  **Frame processing**: " + (frameProcessing ? "Yes" : "No")
                         + "  **Used Callback**: `" + (used == CallbackCollection::None ? "inactive" : names[used]) + "`");

    setSize (getWidth(), juce::roundToInt (renderer.getHeightForWidth (static_cast<float> (juce::jmax (10, getWidth() - 10)))) + 10);
    repaint();
}

void CallbackStateComponent::paint (juce::Graphics& g)
{
    renderer.draw (g, getLocalBounds().toFloat().reduced (5.0f));
}

} // namespace snex::jit
