#include "scripting/graphics/PostActions.h"

namespace orva::PostActions
{

/** Calls function (juce::uint8* bgra, x, y) for each pixel. */
template <typename Function>
static void forEachPixel (juce::Image::BitmapData& pixels, Function&& function)
{
    jassert (pixels.pixelFormat == juce::Image::ARGB);

    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
            function (pixels.getPixelPointer (x, y), x, y);
}

void Desaturate::operator() (Target& target, juce::Image&, float) const
{
    forEachPixel (target.getBitmap(), [] (juce::uint8* pixel, int, int)
    {
        const auto grey = (juce::uint8) (pixel[0] / 3 + pixel[1] / 3 + pixel[2] / 3);
        std::fill_n (pixel, 3, grey);
    });
}

void Mask::operator() (Target& target, juce::Image& image, float scale) const
{
    auto& mask = target.getNextWorkBuffer()->mask;

    if (mask.getBounds() != image.getBounds())
        mask = juce::Image (juce::Image::SingleChannel, image.getWidth(), image.getHeight(), true);
    else
        mask.clear (mask.getBounds());

    {
        juce::Graphics g (mask);
        g.setColour (juce::Colours::white);
        g.fillPath (path, juce::AffineTransform::scale (scale));
    }

    const juce::Image::BitmapData maskPixels (mask, juce::Image::BitmapData::readOnly);

    forEachPixel (target.getBitmap(), [&] (juce::uint8* pixel, int x, int y)
    {
        const auto inside = *maskPixels.getPixelPointer (x, y);
        const auto share = invert ? 255 - inside : inside;

        for (int i = 0; i < 4; ++i)
            pixel[i] = (juce::uint8) (pixel[i] * share / 255);
    });
}

void DropShadow::operator() (Target&, juce::Image& image, float scale) const
{
    const auto content = image.createCopy();
    image.clear (image.getBounds());

    juce::Graphics g (image);
    juce::DropShadow (colour, juce::jmax (1, juce::roundToInt ((float) radius * scale)), {}).drawForImage (g, content);
    g.drawImageAt (content, 0, 0);
}

} // namespace orva::PostActions
