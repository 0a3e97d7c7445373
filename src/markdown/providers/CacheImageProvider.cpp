#include "markdown/providers/CacheImageProvider.h"
#include "markdown/database/DocumentationCache.h"

namespace orva
{

DatabaseCrawler::Provider::Provider (MarkdownParser* parser, const juce::File& folder)
    : ImageProvider (parser)
    , cache (DocumentationCache::get (folder))
{
}

PagePicture DatabaseCrawler::Provider::getPicture (const MarkdownLink& link)
{
    const auto* picture = cache->findPicture (link);
    return picture != nullptr ? read (link, cache->getVersion() + picture->url, [&] { return std::make_unique<juce::MemoryInputStream> (*picture->data, false); })
                              : PagePicture();
}

} // namespace orva
