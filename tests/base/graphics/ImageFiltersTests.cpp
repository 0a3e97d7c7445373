#include "base/graphics/PostActionTarget.h"

#include <doctest/doctest.h>

using namespace orva;
using juce::Image;

namespace
{
using Pixels = std::vector<int>;

Pixels getBytes (const Image& image)
{
    const Image::BitmapData data (image, Image::BitmapData::readOnly);
    Pixels bytes;

    for (int y = 0; y < data.height; ++y)
        bytes.insert (bytes.end(), data.getLinePointer (y), data.getLinePointer (y) + data.width * data.pixelStride);

    return bytes;
}

Image makeNoise (Image::PixelFormat format, int width, int height)
{
    Image image (format, width, height, true);
    Image::BitmapData data (image, Image::BitmapData::readWrite);
    juce::Random random (1);

    for (int y = 0; y < height; ++y)
        for (int i = 0; i < width * data.pixelStride; ++i)
            data.getLinePointer (y)[i] = (uint8_t) random.nextInt (256);

    return image;
}

/** The definition, pixel by pixel. */
Pixels blurSlowly (const Image& image, int size)
{
    const Image::BitmapData data (image, Image::BitmapData::readOnly);
    Pixels result;

    for (int y = 0; y < data.height; ++y)
        for (int x = 0; x < data.width; ++x)
            for (int c = 0; c < data.pixelStride; ++c)
            {
                int sum = 0;

                for (int dy = -(size / 2); dy < size - size / 2; ++dy)
                    for (int dx = -(size / 2); dx < size - size / 2; ++dx)
                        sum += data.getPixelPointer (juce::jlimit (0, data.width - 1, x + dx), juce::jlimit (0, data.height - 1, y + dy))[c];

                result.push_back ((int) std::floor ((double) sum / (size * size) + 0.5));
            }

    return result;
}
} // namespace

TEST_CASE ("a box blur is the mean of each pixel's neighbours")
{
    ImageFilters::Scratch scratch;

    for (auto format : { Image::ARGB, Image::RGB, Image::SingleChannel })
        for (int size : { 1, 2, 3, 8, 31 })
        {
            auto image = makeNoise (format, 13, 9);
            const auto expected = blurSlowly (image, size);
            {
                Image::BitmapData data (image, Image::BitmapData::readWrite);
                ImageFilters::applyBoxBlur (data, size, scratch);
            }
            const auto blurred = getBytes (image);

            CAPTURE (size);
            CHECK (std::equal (blurred.begin(), blurred.end(), expected.begin(), expected.end(), [] (int a, int b) { return std::abs (a - b) <= 1; }));
        }
}

TEST_CASE ("noise changes brightness by its amount and never alpha")
{
    for (auto [amount, furthest] : { std::pair { 0.0f, 0 }, { 0.25f, 32 }, { 1.0f, 128 } })
    {
        Image image (Image::ARGB, 50, 50, true);
        image.clear (image.getBounds(), juce::Colour (0xff808080));
        {
            Image::BitmapData data (image, Image::BitmapData::readWrite);
            ImageFilters::applyNoise (data, amount);
        }

        int furthestSeen = 0;
        const auto bytes = getBytes (image);

        for (size_t i = 0; i < bytes.size(); i += 4)
        {
            furthestSeen = juce::jmax (furthestSeen, std::abs (bytes[i] - 0x80));
            REQUIRE (bytes[i] == bytes[i + 1]);
            REQUIRE (bytes[i] == bytes[i + 2]);
            REQUIRE (bytes[i + 3] == 0xff);
        }

        CHECK (furthestSeen <= furthest);
        CHECK (furthestSeen >= furthest * 9 / 10);
    }
}

TEST_CASE ("post-draw actions get their own work buffers while there are enough")
{
    Image image (Image::ARGB, 2, 2, true);
    Image::BitmapData data (image, Image::BitmapData::readWrite);
    juce::OwnedArray<DrawActions::WorkBuffer> buffers;

    DrawActions::PostActionTarget first (buffers, data);
    CHECK (first.getNextWorkBuffer() == first.getNextWorkBuffer());
    CHECK (buffers.size() == 1);

    buffers.add (new DrawActions::WorkBuffer());
    DrawActions::PostActionTarget second (buffers, data);
    CHECK (second.getNextWorkBuffer() == buffers[0]);
    CHECK (second.getNextWorkBuffer() == buffers[1]);
    CHECK (second.getNextWorkBuffer() == buffers[1]);
}
