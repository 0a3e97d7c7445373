#include "core/controller/RLottieAnimation.h"

#include "base/checked/CheckedInput.h"
#include "base/compression/ZCompressor.h"

namespace orva
{

RLottieAnimation::RLottieAnimation (RLottieManager* m, const juce::String& text) : manager (m)
{
    if (m == nullptr || m->getFunctions().createFromData == nullptr)
        return;

    const auto& functions = m->getFunctions();
    const auto json = decodeAnimationText (text);
    const juce::String key (json.hashCode());       // the library shares what it has read under this name

    handle = functions.createFromData (json.toRawUTF8(), key.toRawUTF8(), "D:\\");

    if (handle != nullptr)
    {
        numFrames = (int) functions.getTotalFrames (handle);
        frameRate = functions.getFrameRate (handle);
    }
}

RLottieAnimation::~RLottieAnimation()
{
    if (handle != nullptr && manager != nullptr && manager->getFunctions().destroy != nullptr)
        manager->getFunctions().destroy (handle);
}

juce::String RLottieAnimation::decodeAnimationText (const juce::String& text)
{
    juce::MemoryBlock compressed;

    if (text.startsWithChar ('{') || ! checked::decodeBase64 (text, compressed))
        return text;

    juce::String json;
    zstd::PlainCompressor().expand (compressed, json);
    return json;
}

//==============================================================================
void RLottieAnimation::setSize (int newWidth, int newHeight)
{
    width = newWidth;
    height = newHeight;
    updateCanvas();
}

void RLottieAnimation::setScaleFactor (float newFactor)
{
    scaleFactor = newFactor;
    updateCanvas();
}

void RLottieAnimation::updateCanvas()
{
    const auto canvasWidth = juce::roundToInt ((float) width * scaleFactor), canvasHeight = juce::roundToInt ((float) height * scaleFactor);

    if (canvas.getWidth() == canvasWidth && canvas.getHeight() == canvasHeight)
        return;

    canvas = canvasWidth > 0 && canvasHeight > 0 ? juce::Image (juce::Image::ARGB, canvasWidth, canvasHeight, true) : juce::Image();
    lastRenderedFrame = -1;
}

void RLottieAnimation::render (juce::Graphics& g)
{
    if (canvas.isNull())
        return;

    const auto frame = currentFrame.load();

    if (handle != nullptr && frame != lastRenderedFrame && manager != nullptr && manager->getFunctions().render != nullptr)
    {
        juce::Image::BitmapData pixels (canvas, juce::Image::BitmapData::writeOnly);
        manager->getFunctions().render (handle, (size_t) frame, reinterpret_cast<juce::uint32*> (pixels.data),
                                        (size_t) pixels.width, (size_t) pixels.height, (size_t) pixels.lineStride);
        lastRenderedFrame = frame;
    }

    g.drawImageTransformed (canvas, juce::AffineTransform::scale (1.0f / scaleFactor));
}

} // namespace orva
