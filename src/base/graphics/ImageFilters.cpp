#include "base/graphics/ImageFilters.h"

namespace orva
{

using BitmapData = juce::Image::BitmapData;

void ImageFilters::applyNoise (BitmapData& bitmap, float amount)
{
    juce::Random random;
    random.setSeedRandomly();

    const auto numColours = juce::jmin (3, bitmap.pixelStride);

    for (int y = 0; y < bitmap.height; ++y)
    {
        auto* pixel = bitmap.getLinePointer (y);

        for (int x = 0; x < bitmap.width; ++x, pixel += bitmap.pixelStride)
        {
            const auto offset = juce::roundToInt ((2.0f * random.nextFloat() - 1.0f) * amount * 128.0f);

            for (int c = 0; c < numColours; ++c)
                pixel[c] = (uint8_t) juce::jlimit (0, 255, pixel[c] + offset);
        }
    }
}

namespace
{
/** Works with one sum for every column and channel, which moves down row by row, and with one sum of those, which moves
    along the row: the cost doesn't depend on the size. */
template <int numChannels>
class BoxBlur
{
public:
    BoxBlur (BitmapData& b, int size, ImageFilters::Scratch& scratch)
        : bitmap (b)
        , before (size / 2)
        , after (size - 1 - before)
        , scale (1.0f / ((float) size * (float) size))
        , rowSize ((size_t) (b.width * numChannels))
    {
        const auto sumBytes = rowSize * sizeof (uint32_t);
        scratch.resize (juce::jmax (scratch.size(), sumBytes + rowSize * (size_t) b.height));

        columnSums = reinterpret_cast<uint32_t*> (scratch.data());
        original = scratch.data() + sumBytes;
    }

    void run()
    {
        for (int y = 0; y < bitmap.height; ++y)
            std::memcpy (original + rowSize * (size_t) y, bitmap.getLinePointer (y), rowSize);

        std::fill_n (columnSums, rowSize, 0u);

        for (int y = -before; y <= after; ++y)
            moveColumns (y, std::plus<>());

        for (int y = 0; y < bitmap.height; ++y)
        {
            blurRow (bitmap.getLinePointer (y));
            moveColumns (y + after + 1, std::plus<>());
            moveColumns (y - before, std::minus<>());
        }
    }

private:
    template <typename Operation>
    void moveColumns (int y, Operation operation)
    {
        const auto* row = original + rowSize * (size_t) juce::jlimit (0, bitmap.height - 1, y);

        for (size_t i = 0; i < rowSize; ++i)
            columnSums[i] = operation (columnSums[i], (uint32_t) row[i]);
    }

    const uint32_t* getColumn (int x) const { return columnSums + numChannels * juce::jlimit (0, bitmap.width - 1, x); }

    void blurRow (uint8_t* target) const
    {
        std::array<uint32_t, numChannels> sums {};

        for (int x = -before; x <= after; ++x)
            for (int c = 0; c < numChannels; ++c)
                sums[(size_t) c] += getColumn (x)[c];

        for (int x = 0; x < bitmap.width; ++x, target += numChannels)
        {
            const auto* entering = getColumn (x + after + 1);
            const auto* leaving = getColumn (x - before);

            for (int c = 0; c < numChannels; ++c)
            {
                auto& sum = sums[(size_t) c];
                target[c] = (uint8_t) ((float) sum * scale + 0.5f);
                sum += entering[c] - leaving[c];
            }
        }
    }

    BitmapData& bitmap;
    const int before, after;
    const float scale;
    const size_t rowSize;
    uint32_t* columnSums = nullptr;
    uint8_t* original = nullptr;
};
} // namespace

void ImageFilters::applyBoxBlur (BitmapData& bitmap, int size, Scratch& scratch)
{
    constexpr auto maxSize = 4096; // the sums fit 32 bits up to here

    if (size <= 0 || bitmap.width <= 0 || bitmap.height <= 0)
        return;

    size = juce::jmin (size, maxSize);

    switch (bitmap.pixelStride)
    {
        case 1: BoxBlur<1> (bitmap, size, scratch).run(); break;
        case 3: BoxBlur<3> (bitmap, size, scratch).run(); break;
        case 4: BoxBlur<4> (bitmap, size, scratch).run(); break;
        default: jassertfalse; break;
    }
}

} // namespace orva
