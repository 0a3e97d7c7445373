#include "ui/widgets/RLottieComponent.h"

namespace orva
{

RLottieComponent::RLottieComponent (WeakReference<RLottieManager> m) : manager (std::move (m))
{
    setOpaque (true);
}

void RLottieComponent::loadAnimation (const juce::String& text)
{
    animation = new RLottieAnimation (manager.get(), text);
    animation->setScaleFactor (2.0f);
    frameIndex = 0;
    resized();
    repaint();
}

void RLottieComponent::paint (juce::Graphics& g)
{
    g.fillAll (backgroundColour);

    if (animation != nullptr)
    {
        animation->setFrame (frameIndex);
        animation->render (g);
    }
}

void RLottieComponent::resized()
{
    if (animation != nullptr)
        animation->setSize (getWidth(), getHeight());
}

void RLottieComponent::timerCallback()
{
    if (animation == nullptr || animation->getNumFrames() <= 0)
        return;

    frameIndex = (frameIndex + 1) % animation->getNumFrames();
    repaint();
}

} // namespace orva
