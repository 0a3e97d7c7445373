#include "markdown/providers/ImageProvider.h"
#include "base/checked/CheckedInput.h"
#include "base/pools/SafeDecoding.h"

namespace orva
{

juce::Image MarkdownParser::ImageProvider::getImage (const MarkdownLink& link, float pageWidth)
{
    auto picture = getPicture (link);
    picture.layOut (pageWidth, link.getExtraData());
    return picture.createImage();
}

PagePicture MarkdownParser::ImageProvider::read (const MarkdownLink& link, const juce::String& uniqueName, const std::function<std::unique_ptr<juce::InputStream>()>& open)
{
    if (link.getType() == MarkdownLink::Type::SvgImage)
    {
        const auto input = open();
        return input != nullptr ? PagePicture::fromDrawing (SafeDecoding::readDrawing (checked::readText (*input))) : PagePicture();
    }

    const auto hash = uniqueName.hashCode64();
    auto image = juce::ImageCache::getFromHashCode (hash);

    if (image.isNull())
    {
        const auto input = open();
        image = input != nullptr ? SafeDecoding::readImage (*input) : juce::Image();
        juce::ImageCache::addImageToCache (image, hash);
    }

    return PagePicture::fromImage (image);
}

} // namespace orva
