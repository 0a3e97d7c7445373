#pragma once

#include "markdown/database/MarkdownDatabaseHolder.h"

namespace orva
{

/** The documentation in a folder of Markdown files, and the cache files that are made of it. */
class FolderDocumentation : public MarkdownDatabaseHolder
{
public:
    FolderDocumentation (const juce::File& pages, const juce::File& cache) : rootDirectory (pages), cacheDirectory (cache) {}

    juce::File getRootDirectory() const override        { return rootDirectory; }
    juce::File getCacheDirectory() const override       { return cacheDirectory; }

    std::vector<std::unique_ptr<MarkdownDataBase::ItemGeneratorBase>> createItemGenerators() override;
    void installResolvers (MarkdownContentProcessor&) override;

protected:
    juce::File rootDirectory, cacheDirectory;
};

} // namespace orva
