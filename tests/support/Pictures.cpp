#include "tests/support/Pictures.h"
#include "tests/support/Reference.h"

#include <doctest/doctest.h>

namespace orva::test
{

namespace
{
int largestDifference (juce::Colour a, juce::Colour b)
{
    // Premultiplied: the colour of an invisible pixel does not matter.
    const auto x = a.getPixelARGB(), y = b.getPixelARGB();
    return juce::jmax (std::abs (x.getAlpha() - y.getAlpha()), std::abs (x.getRed() - y.getRed()),
                       std::abs (x.getGreen() - y.getGreen()), std::abs (x.getBlue() - y.getBlue()));
}

void writePng (const juce::Image& image, const juce::File& file)
{
    file.deleteFile();
    file.getParentDirectory().createDirectory();
    juce::FileOutputStream stream (file);
    CHECK (juce::PNGImageFormat().writeImageToStream (image, stream));
}
}

juce::String describeDifference (const juce::Image& actual, const juce::Image& expected, PictureTolerance tolerance)
{
    if (actual.getBounds() != expected.getBounds())
        return "it is " + actual.getBounds().toString() + " instead of " + expected.getBounds().toString();

    int number = 0, largest = 0;
    juce::Rectangle<int> area;

    for (int y = 0; y < actual.getHeight(); ++y)
    {
        for (int x = 0; x < actual.getWidth(); ++x)
        {
            const auto difference = largestDifference (actual.getPixelAt (x, y), expected.getPixelAt (x, y));

            if (difference <= tolerance.perChannel)
                continue;

            ++number;
            largest = juce::jmax (largest, difference);
            area = area.getUnion ({ x, y, 1, 1 });
        }
    }

    if (number <= tolerance.differingPixels * actual.getWidth() * actual.getHeight())
        return {};

    return juce::String (number) + " pixels differ, by up to " + juce::String (largest) + " of 255, within " + area.toString();
}

void checkSamePicture (const juce::Image& actual, const juce::Image& expected, PictureTolerance tolerance)
{
    const auto difference = describeDifference (actual, expected, tolerance).toStdString();
    CHECK_MESSAGE (difference.empty(), difference);
}

void checkPicture (const juce::Image& actual, const juce::String& path, PictureTolerance tolerance)
{
    checkAgainstReference (
        path,
        [&] (const juce::File& file) { writePng (actual, file); },
        [&] (const juce::File& file) { return describeDifference (actual, juce::ImageFileFormat::loadFrom (file), tolerance); });
}

} // namespace orva::test
