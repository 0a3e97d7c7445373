/*  make_documentation PAGES_FOLDER CACHE_FOLDER [SITE_FOLDER [BASE_URL]]

    Turns a folder of Markdown files into the two cache files that a documentation is delivered in and, if asked to, into a web site.
    Without an address, the site's links are made for the folder that it is written to. The site looks as the folder "template" says,
    unless the pages have one of their own.
*/

#include "markdown/database/DocumentationCache.h"
#include "markdown/database/FolderDocumentation.h"
#include "markdown/website/LocalHtmlExport.h"

#include <iostream>

namespace orva
{
namespace
{

struct ConsoleLogger : public DatabaseCrawler::Logger
{
    void logMessage (const juce::String& message) override
    {
        std::cout << message << "\n";
        hasErrors = hasErrors || message.startsWith ("ERROR") || message.startsWith ("Can't resolve");
    }

    bool hasErrors = false;
};

void check (const juce::Result& result)
{
    if (result.failed())
        throw std::runtime_error (result.getErrorMessage().toStdString());
}

bool makeDocumentation (const juce::File& pages, const juce::File& cache, const juce::File& site, const juce::String& baseURL)
{
    FolderDocumentation documentation (pages, cache);

    if (! documentation.hasRootDirectory())
        throw std::runtime_error ("No such folder: " + pages.getFullPathName().toStdString());

    ConsoleLogger logger;
    documentation.rebuildDatabase();

    DatabaseCrawler crawler (documentation, &logger);
    crawler.createContentTree();
    crawler.createImageTree();
    check (DocumentationCache::writeFiles (cache, crawler.getContentTree(), crawler.getImageTree()));

    if (site != juce::File())
        check (LocalHtmlExport (documentation, logger, juce::File (ORVA_SITE_TEMPLATE)).run (site, baseURL, nullptr));
    else
        crawler.findMissingLinks();

    return ! logger.hasErrors;
}

} // namespace
} // namespace orva

int main (int argc, char** argv)
try
{
    if (argc < 3 || argc > 5)
        throw std::runtime_error ("usage: make_documentation PAGES_FOLDER CACHE_FOLDER [SITE_FOLDER [BASE_URL]]");

    const juce::ScopedJuceInitialiser_GUI juceInitialiser;
    const auto getFolder = [&] (int i) { return i < argc ? juce::File::getCurrentWorkingDirectory().getChildFile (juce::String::fromUTF8 (argv[i])) : juce::File(); };
    return orva::makeDocumentation (getFolder (1), getFolder (2), getFolder (3), argc > 4 ? juce::String::fromUTF8 (argv[4]) : juce::String()) ? 0 : 1;
}
catch (const std::exception& error)
{
    std::cerr << "make_documentation: " << error.what() << "\n";
    return 1;
}
