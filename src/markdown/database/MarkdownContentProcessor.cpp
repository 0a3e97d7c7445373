#include "markdown/database/MarkdownContentProcessor.h"
#include "markdown/providers/ImageProvider.h"
#include "markdown/resolvers/LinkResolver.h"

namespace orva
{

MarkdownContentProcessor::MarkdownContentProcessor (MarkdownDatabaseHolder& holderToUse) : holder (holderToUse)
{
    holder.addDatabaseListener (this);
}

MarkdownContentProcessor::~MarkdownContentProcessor()
{
    holder.removeDatabaseListener (this);
    holder.removeContentProcessor (this);
}

void MarkdownContentProcessor::clearResolvers()
{
    imageProviders.clear();
    linkResolvers.clear();
}

void MarkdownContentProcessor::addLinkResolver (std::unique_ptr<MarkdownParser::LinkResolver> resolver)     { linkResolvers.add (resolver.release()); }
void MarkdownContentProcessor::addImageProvider (std::unique_ptr<MarkdownParser::ImageProvider> provider)   { imageProviders.add (provider.release()); }

void MarkdownContentProcessor::copyResolversTo (MarkdownParser& parser) const
{
    parser.clearResolvers();

    for (auto* resolver : linkResolvers)
        parser.setLinkResolver (resolver->clone (&parser));

    for (auto* provider : imageProviders)
        parser.setImageProvider (provider->clone (&parser));
}

} // namespace orva
