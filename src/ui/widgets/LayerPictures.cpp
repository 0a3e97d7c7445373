#include "ui/widgets/LayerPictures.h"

#include <string_view>

namespace orva
{

static constexpr size_t largestMemory = 100'000'000;

static size_t getHash (const juce::Image& image)
{
    if (image.isNull())
        return 0;

    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::readOnly);
    size_t hash = 0;

    for (int y = 0; y < pixels.height; ++y)
    {
        const std::string_view line (reinterpret_cast<const char*> (pixels.getLinePointer (y)), (size_t) (pixels.width * pixels.pixelStride));
        hash = hash * 31 + std::hash<std::string_view>() (line);
    }

    return hash;
}

/** The part that isn't transparent. */
static juce::Rectangle<int> findContent (const juce::Image& image)
{
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::readOnly);
    int left = pixels.width, right = 0, top = pixels.height, bottom = 0;

    for (int y = 0; y < pixels.height; ++y)
    {
        const auto* line = reinterpret_cast<const juce::uint32*> (pixels.getLinePointer (y));
        const auto* end = line + pixels.width;
        const auto isVisible = [] (juce::uint32 pixel) { return pixel != 0; };
        const auto first = (int) (std::find_if (line, end, isVisible) - line);

        if (first == pixels.width)
            continue;

        const auto behindLast = pixels.width - (int) (std::find_if (std::reverse_iterator (end), std::reverse_iterator (line), isVisible) - std::reverse_iterator (end));
        left = juce::jmin (left, first);
        right = juce::jmax (right, behindLast);
        top = juce::jmin (top, y);
        bottom = y + 1;
    }

    return juce::Rectangle<int>::leftTopRightBottom (left, top, juce::jmax (left, right), juce::jmax (top, bottom));
}

static LayerPictures::Picture draw (DrawActions::ActionBase& layer, float scale, int width, int height, const juce::Image& background)
{
    juce::Image image (juce::Image::ARGB, width, height, true);

    {
        juce::Graphics g (image);

        if (background.isValid())
            g.drawImage (background, image.getBounds().toFloat());

        g.addTransform (juce::AffineTransform::scale (scale));
        layer.ownImage = image;
        layer.ownImageScale = scale;
        layer.draw (g);
        layer.ownImage = {};
    }

    const auto content = findContent (image);

    if (content.isEmpty())
        return {};

    return { content == image.getBounds() ? image : image.getClippedImage (content).createCopy(), content.getPosition() };
}

LayerPictures::Picture LayerPictures::get (DrawActions::ActionBase& layer, float scale, int width, int height, const juce::Image& background)
{
    const Key key (&layer, scale, width, height);
    const auto backgroundHash = getHash (background);
    auto found = entries.find (key);

    if (found == entries.end() || found->second.backgroundHash != backgroundHash)
    {
        found = entries.insert_or_assign (key, Entry { &layer, draw (layer, scale, width, height, background), backgroundHash }).first;
        found->second.lastUse = ++numUses;
        makeRoom();
    }

    found->second.lastUse = ++numUses;
    return found->second.picture;
}

/** The latest one stays, whatever its size. */
void LayerPictures::makeRoom()
{
    std::erase_if (entries, [] (auto& entry) { return entry.second.layer->getReferenceCount() == 1; });     // belongs to no drawing any more

    size_t memory = 0;

    for (const auto& [key, entry] : entries)
        memory += entry.getSize();

    while (memory > largestMemory && entries.size() > 1)
    {
        const auto oldest = std::min_element (entries.begin(), entries.end(), [] (auto& a, auto& b) { return a.second.lastUse < b.second.lastUse; });
        memory -= oldest->second.getSize();
        entries.erase (oldest);
    }
}

} // namespace orva
