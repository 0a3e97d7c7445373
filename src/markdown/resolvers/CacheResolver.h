#pragma once

#include "markdown/database/DatabaseCrawler.h"
#include "markdown/resolvers/LinkResolver.h"

namespace orva
{

class DatabaseCrawler::Resolver : public MarkdownParser::LinkResolver
{
public:
    /** From the cache files of this folder as they are now. */
    explicit Resolver (const juce::File& folder);
    explicit Resolver (std::shared_ptr<const DocumentationCache> cacheToUse) : cache (std::move (cacheToUse)) {}

    juce::String getContent (const MarkdownLink&) override;
    MarkdownLink resolveURL (const MarkdownLink&) override;
    int getPriority() const override                { return 4; }
    juce::Identifier getId() const override         { return "CompressedDatabaseResolver"; }

    std::unique_ptr<LinkResolver> clone (MarkdownParser*) const override    { return std::make_unique<Resolver> (cache); }

private:
    const std::shared_ptr<const DocumentationCache> cache;
};

} // namespace orva
