#pragma once

#include "base/threads/WeakReference.h"
#include "core/controller/RLottieAnimation.h"
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Plays a vector animation in a loop while its timer runs: start it with `1000 / frame rate`. */
class RLottieComponent : public juce::Component,
                         public juce::Timer
{
public:
    explicit RLottieComponent (WeakReference<RLottieManager>);

    /** The JSON or compressed text of the animation that replaces the present one. */
    void loadAnimation (const juce::String& text);
    const RLottieAnimation* getAnimation() const noexcept   { return animation.get(); }

    void setFrame (int newFrame)                            { frameIndex = newFrame; repaint(); }
    int getFrame() const noexcept                           { return frameIndex; }

    void setBackgroundColour (juce::Colour newColour)       { backgroundColour = newColour; repaint(); }

    void paint (juce::Graphics&) override;
    void resized() override;
    void timerCallback() override;

private:
    const WeakReference<RLottieManager> manager;
    RLottieAnimation::Ptr animation;
    juce::Colour backgroundColour { 0xff000000 };
    int frameIndex = 0;
};

} // namespace orva
