#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva::test
{

/** How much two pictures may differ and still look the same. */
struct PictureTolerance
{
    int perChannel = 8;             /**< differences up to this, of 255, count as none */
    double differingPixels = 0.0;   /**< allowed share of pixels that differ by more, 0 to 1 */
};

/** Empty when they look the same. */
juce::String describeDifference (const juce::Image& actual, const juce::Image& expected, PictureTolerance = {});

/** Fails the test when the pictures look different. */
void checkSamePicture (const juce::Image& actual, const juce::Image& expected, PictureTolerance = {});

/** Compares with a committed PNG file, such as "ui/data/knob.png", and leaves the actual one in `out/` when it differs.
    Run the program with ORVA_ACCEPT=1 to make or replace the committed one. */
void checkPicture (const juce::Image& actual, const juce::String& pathBelowTests, PictureTolerance = {});

} // namespace orva::test
