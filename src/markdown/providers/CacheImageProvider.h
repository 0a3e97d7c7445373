#pragma once

#include "markdown/database/DatabaseCrawler.h"
#include "markdown/providers/ImageProvider.h"

namespace orva
{

class DatabaseCrawler::Provider : public MarkdownParser::ImageProvider
{
public:
    /** From the cache files of this folder as they are now. */
    Provider (MarkdownParser*, const juce::File& folder);
    Provider (MarkdownParser* parser, std::shared_ptr<const DocumentationCache> cacheToUse) : ImageProvider (parser), cache (std::move (cacheToUse)) {}

    PagePicture getPicture (const MarkdownLink&) override;
    int getPriority() const override                { return 4; }
    juce::Identifier getId() const override         { return "DatabaseImageProvider"; }

    std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const override     { return std::make_unique<Provider> (newParent, cache); }

private:
    const std::shared_ptr<const DocumentationCache> cache;
};

} // namespace orva
