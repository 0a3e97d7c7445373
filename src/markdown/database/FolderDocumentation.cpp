#include "markdown/database/FolderDocumentation.h"
#include "markdown/database/DirectoryItemGenerator.h"
#include "markdown/providers/CacheImageProvider.h"
#include "markdown/providers/FileBasedImageProvider.h"
#include "markdown/providers/GlobalPathProvider.h"
#include "markdown/resolvers/CacheResolver.h"

namespace orva
{

std::vector<std::unique_ptr<MarkdownDataBase::ItemGeneratorBase>> FolderDocumentation::createItemGenerators()
{
    std::vector<std::unique_ptr<MarkdownDataBase::ItemGeneratorBase>> generators;
    generators.push_back (std::make_unique<MarkdownDataBase::DirectoryItemGenerator> (getRootDirectory(), juce::Colours::white));
    return generators;
}

void FolderDocumentation::installResolvers (MarkdownContentProcessor& processor)
{
    processor.addLinkResolver (std::make_unique<MarkdownParser::DefaultLinkResolver>());
    processor.addImageProvider (std::make_unique<MarkdownParser::GlobalPathProvider> (nullptr));

    if (usesCachedData())
    {
        processor.addLinkResolver (std::make_unique<DatabaseCrawler::Resolver> (getCacheDirectory()));
        processor.addImageProvider (std::make_unique<DatabaseCrawler::Provider> (nullptr, getCacheDirectory()));
    }
    else
    {
        processor.addLinkResolver (std::make_unique<MarkdownParser::FolderTocCreator> (getRootDirectory()));
        processor.addLinkResolver (std::make_unique<MarkdownParser::FileLinkResolver> (getRootDirectory()));
        processor.addImageProvider (std::make_unique<MarkdownParser::FileBasedImageProvider> (nullptr, getRootDirectory()));
    }
}

} // namespace orva
