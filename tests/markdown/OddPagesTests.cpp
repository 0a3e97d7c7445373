#include "markdown/database/DocumentationCache.h"
#include "markdown/renderer/MarkdownRenderer.h"
#include "markdown/website/LocalHtmlExport.h"
#include "tests/markdown/DrawnText.h"
#include "tests/markdown/TestDocumentation.h"

#include <doctest/doctest.h>

using namespace orva;
using juce::String;

namespace
{

/** The pages in tests/markdown/oddPages: their names and texts are those of many hands and programs. */
struct OddPages : public test::TestDocumentation,
                  private DatabaseCrawler::Logger
{
    OddPages()
    {
        rootDirectory = test::testFile ("markdown/oddPages");
        rebuildDatabase();

        DatabaseCrawler crawler (*this, this);
        crawler.createContentTree();
        crawler.createImageTree();
        REQUIRE (DocumentationCache::writeFiles (cacheDirectory, crawler.getContentTree(), crawler.getImageTree()).wasOk());
        REQUIRE (LocalHtmlExport (*this, *this, test::testFile ("../tools/documentation/template")).run (site, {}, nullptr).wasOk());
        setForceCachedData (true);
    }

    void logMessage (const String& message) override
    {
        if (message.startsWith ("ERROR") || message.startsWith ("Can't"))
            faults << message << "\n";
    }

    bool hasOnSite (const char* path, const char* file) const
    {
        return site.getChildFile (path).existsAsFile() && site.getChildFile (path).hasIdenticalContentTo (rootDirectory.getChildFile (file));
    }

    const juce::File site = test::testHome().getChildFile ("F# site");
    String faults;
};

void addTitles (const MarkdownDataBase::Item& item, String& titles)
{
    titles << item.tocString << (item.children.empty() ? "" : " (");

    for (const auto& child : item.children)
    {
        addTitles (child, titles);
        titles << (&child == &item.children.back() ? ")" : ", ");
    }
}

} // namespace

TEST_CASE ("the page about pages is one")
{
    MarkdownRenderer page;
    page.setTellsFaults (true);
    page.setNewText (test::testFile ("../PAGES.md").loadFileAsString());
    CHECK (page.getParseResult().getErrorMessage() == "");
    CHECK (test::DrawnText (page, 800.0f).problems == "");
}

TEST_CASE ("pages with odd names, links and pictures are in the viewer and on the web site")
{
    const OddPages pages;
    CHECK (pages.faults == "");

    String titles;
    addTitles (pages.getDatabase()->getRootItem(), titles);
    CHECK (titles == " (A manual from many hands (, Scales (Major (, ), F# minor), 808, Notes (Languages (, Long words)), ))");

    // Pictures with the same name stay two, and photos and moving pictures what they are.
    CHECK (pages.hasOnSite ("photos/photo.jpeg", "Photos/photo.jpeg"));
    CHECK (pages.hasOnSite ("scales/photo.jpeg", "01 Scales/photo.jpeg"));
    CHECK (pages.hasOnSite ("photos/moving.gif", "Photos/moving.gif"));
    CHECK (pages.site.getChildFile ("scales/f#-minor.html").loadFileAsString().contains ("<img style=\"max-width:200px;\" src=\"scales/photo.jpeg\">"));
    CHECK (pages.site.getChildFile ("index.html").loadFileAsString().contains ("/F%23%20site/\">"));
    CHECK (pages.site.getChildFile ("index.html").loadFileAsString().contains ("<a href=\"scales/f%23-minor.html\">F# minor</a>"));
}
