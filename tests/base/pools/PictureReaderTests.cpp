#include "base/pools/SafeDecoding.h"

#include <doctest/doctest.h>

using namespace orva;

/** The difference that is seen on a coloured ground: transparent pixels may have any colour. */
static int findLargestDifference (const juce::Image& a, const juce::Image& b)
{
    int largest = 0;

    for (int y = 0; y < a.getHeight(); ++y)
        for (int x = 0; x < a.getWidth(); ++x)
        {
            const auto first = juce::Colours::olive.overlaidWith (a.getPixelAt (x, y)), second = juce::Colours::olive.overlaidWith (b.getPixelAt (x, y));
            largest = juce::jmax (largest, std::abs (first.getRed() - second.getRed()), std::abs (first.getGreen() - second.getGreen()), std::abs (first.getBlue() - second.getBlue()));
        }

    return largest;
}

TEST_CASE ("pictures are read as JUCE reads them")
{
    const auto files = juce::File (ORVA_PICTURES_TO_READ).findChildFiles (juce::File::findFiles, false, "*.png;*.gif;*.jpg");
    int numRead = 0;

    for (const auto& file : files)
    {
        if (file.getFileName() == "large.png")
            continue;

        CAPTURE (file.getFileName());
        juce::FileInputStream input (file);
        const auto image = SafeDecoding::readImage (input), expected = juce::ImageFileFormat::loadFrom (file);
        REQUIRE (image.isValid());
        CHECK (image.getBounds() == expected.getBounds());
        CHECK (image.hasAlphaChannel() == expected.hasAlphaChannel());
        CHECK (findLargestDifference (image, expected) == 0);
        ++numRead;
    }

    CHECK (numRead >= 4);
}
