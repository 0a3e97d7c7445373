#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** Operations on the pixels of an image, in place. */
struct ImageFilters
{
    using Scratch = std::vector<uint8_t>;

    /** Moves the brightness of every pixel by up to amount * 128; alpha stays. */
    static void applyNoise (juce::Image::BitmapData&, float amount);

    /** Gives each channel of a pixel the mean of a square of size * size pixels around it; the border pixels go on
        outside the image. Keep the scratch memory for the next call: it only grows. */
    static void applyBoxBlur (juce::Image::BitmapData&, int size, Scratch&);
};

} // namespace orva
