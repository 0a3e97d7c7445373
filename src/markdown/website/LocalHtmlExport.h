#pragma once

#include "markdown/database/DatabaseCrawler.h"

namespace orva
{

/** Writes a documentation as a web site into a folder: its pages and pictures, and the site's template from the folder "template" of the
    documentation, or another one when it has none. Runs on any thread. */
class LocalHtmlExport
{
public:
    /** The logger gets a line for each step. */
    LocalHtmlExport (MarkdownDatabaseHolder&, DatabaseCrawler::Logger&, const juce::File& usualTemplate = {});

    /** Fails, with what the user has to mend, before any page is written. Without an address the links lead to the folder.
        @param progress   gets values from 0 to 1; may be null */
    juce::Result run (const juce::File& target, juce::String baseURL, std::atomic<double>* progress);

private:
    juce::Result copyTemplate (const juce::File& target, const juce::String& baseURL) const;
    void writeImages (const juce::ValueTree& images, const juce::File& target) const;
    void writeIndexes (const juce::File& target) const;

    MarkdownDatabaseHolder& holder;
    DatabaseCrawler::Logger& logger;
    const juce::File usualTemplate;
};

} // namespace orva
