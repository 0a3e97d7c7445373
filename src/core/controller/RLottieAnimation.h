#pragma once

#include <atomic>
#include <juce_graphics/juce_graphics.h>
#include "base/threads/WeakReference.h"
#include "core/controller/RLottieManager.h"

namespace orva
{

/** A vector animation, drawn frame by frame into a canvas. Without the library it has no frames and draws nothing.

    Any thread may make it and choose its frame; only the message thread sizes and renders it. */
class RLottieAnimation : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<RLottieAnimation>;

    /** The animation as JSON, or as the compressed text that stands in scripts. */
    RLottieAnimation (RLottieManager*, const juce::String& text);
    ~RLottieAnimation() override;

    /** Turns the compressed form into JSON; anything else stays as it is. */
    static juce::String decodeAnimationText (const juce::String&);

    /** In pixels of the component that shows it. */
    void setSize (int width, int height);

    /** Pixels of the canvas for each pixel of the component. */
    void setScaleFactor (float);

    void setFrame (int frame) noexcept          { currentFrame = juce::jlimit (0, numFrames, frame); }

    void render (juce::Graphics&);

    int getFrame() const noexcept               { return currentFrame; }

    bool isValid() const noexcept               { return handle != nullptr; }
    int getNumFrames() const noexcept           { return numFrames; }
    double getFrameRate() const noexcept        { return frameRate; }

private:
    void updateCanvas();

    const WeakReference<RLottieManager> manager;
    void* handle = nullptr;     ///< of the library
    int numFrames = 0, lastRenderedFrame = -1;
    std::atomic<int> currentFrame { 0 };
    double frameRate = 0.0;

    int width = 0, height = 0;
    float scaleFactor = 1.0f;
    juce::Image canvas;

    JUCE_DECLARE_NON_COPYABLE (RLottieAnimation)
};

} // namespace orva
