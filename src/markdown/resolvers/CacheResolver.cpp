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
    const auto* page = cache->findPage (link);
    return page != nullptr ? link.withType (page->type) : link;
}

} // namespace orva
