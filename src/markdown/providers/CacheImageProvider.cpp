#include "markdown/providers/CacheImageProvider.h"
#include "base/checked/CheckedInput.h"
#include "base/pools/SafeDecoding.h"
#include "markdown/database/DocumentationCache.h"

namespace orva
{

DatabaseCrawler::Provider::Provider (MarkdownParser* parser, const juce::File& folder)
    : ImageProvider (parser)
    , cache (DocumentationCache::get (folder))
{
}

juce::Image DatabaseCrawler::Provider::getImage (const MarkdownLink& link, float width)
{
    const auto limitedWidth = getWidth (link, width);
    const auto* data = limitedWidth > 0.0f ? cache->findImage (link) : nullptr;

    if (data == nullptr)
        return {};

    if (link.getType() == MarkdownLink::Type::SvgImage)
        return drawSvg (checked::toText (*data), limitedWidth);

    juce::MemoryInputStream stream (*data, false);
    return fit (SafeDecoding::readImage (stream), limitedWidth);
}

} // namespace orva
