#pragma once

#include "markdown/database/MarkdownContentProcessor.h"

namespace orva
{

class DocumentationCache;

/** Collects all pages and pictures of a documentation, for its cache files and its web site. May work on a thread of its own; when that is asked
    to stop, it leaves out the rest. */
class DatabaseCrawler : public MarkdownContentProcessor
{
public:
    /** Gives parsers the pages of a cache. */
    class Resolver;

    /** Gives them its pictures. */
    class Provider;

    class Logger
    {
    public:
        virtual ~Logger() = default;
        virtual void logMessage (const juce::String&) = 0;
    };

    /** Reads the files of the holder's root folder until the holder gives it other resolvers. The logger may be null. */
    explicit DatabaseCrawler (MarkdownDatabaseHolder&, Logger* = nullptr);
    ~DatabaseCrawler() override;

    /** Its progress from 0 to 1; may be null. */
    void setProgressCounter (std::atomic<double>* counter) noexcept     { progressCounter = counter; }
    void setStyleData (const MarkdownStyleData& newStyle)               { styleData = newStyle; }

    //==============================================================================
    void createContentTree();

    /** Of the pages in the content tree */
    void createImageTree();

    /** Names the links of the pages in the content tree that lead nowhere. */
    void findMissingLinks();

    /** Replaces both trees, and uses the cache from now on. */
    void loadCacheFiles (const juce::File& folder);

    const juce::ValueTree& getContentTree() const noexcept              { return contentTree; }
    const juce::ValueTree& getImageTree() const noexcept                { return imageTree; }

    int getNumResolved() const noexcept                                 { return numResolved; }
    int getNumUnresolved() const noexcept                               { return numUnresolved; }

    //==============================================================================
    /** Writes a page for each one of the content tree, between the texts of "template/header.html" and "template/footer.html" in that folder. */
    void writeHtmlPages (const juce::File& htmlDirectory);

private:
    /** Calls function (node) for the pages of the content tree until the thread is to stop. */
    template <typename Function>
    void forEachPage (Function&&);

    void resolveContent (juce::ValueTree& node, const MarkdownParser&);
    void addImage (const MarkdownLink&, const MarkdownParser&);
    juce::MemoryBlock readPicture (const MarkdownLink&) const;
    juce::MemoryBlock drawIcon (const MarkdownLink&, const MarkdownParser&) const;
    void log (const juce::String&) const;
    void logMissing (const char* kind, const juce::String& link, const MarkdownParser& page) const;

    Logger* const logger;
    const juce::File webImages;         // while it works
    const std::unique_ptr<MarkdownParser::URLImageProvider> webProvider;
    std::atomic<double>* progressCounter = nullptr;
    MarkdownStyleData styleData;
    juce::ValueTree contentTree, imageTree;
    std::shared_ptr<const DocumentationCache> cache;
    int numResolved = 0, numUnresolved = 0;
};

} // namespace orva
