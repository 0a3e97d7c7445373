#include "markdown/resolvers/CacheResolver.h"
#include "markdown/database/DocumentationCache.h"

namespace orva
{

DatabaseCrawler::Resolver::Resolver (const juce::File& folder) : cache (DocumentationCache::get (folder)) {}

juce::String DatabaseCrawler::Resolver::getContent (const MarkdownLink& link)
{
    const auto* page = cache->findPage (link);
    return page != nullptr ? page->content : juce::String();
}

MarkdownLink DatabaseCrawler::Resolver::resolveURL (const MarkdownLink& link)
{
    if (const auto* page = link.isPage() ? cache->findPage (link) : nullptr)
        return link.withTarget (page->link);

    const auto* picture = link.isPicture() ? cache->findPicture (link) : nullptr;
    return picture != nullptr ? link.withTarget ({ {}, picture->url }) : MarkdownLink();
}

} // namespace orva
