#include "markdown/database/DocumentationCache.h"
#include "markdown/website/LocalHtmlExport.h"
#include "tests/markdown/TestDocumentation.h"

#include <doctest/doctest.h>

using namespace orva;
using juce::File;
using juce::String;

namespace
{

struct ExportLog : public DatabaseCrawler::Logger
{
    void logMessage (const String& message) override    { lines.add (message); }
    juce::StringArray lines;
};

File usualTemplate()    { return test::testFile ("../tools/documentation/template"); }

/** Adds the values of an attribute in a page. */
void addAttributes (const String& html, const String& name, juce::StringArray& values)
{
    for (auto rest = html.fromFirstOccurrenceOf (name + "=\"", false, false); rest.isNotEmpty(); rest = rest.fromFirstOccurrenceOf (name + "=\"", false, false))
        values.add (rest.upToFirstOccurrenceOf ("\"", false, false));
}

} // namespace

TEST_CASE ("every link of the web site leads somewhere")
{
    test::TestDocumentation pages;
    pages.rebuildDatabase();
    const auto site = test::testHome().getChildFile ("site");

    ExportLog log;
    REQUIRE (LocalHtmlExport (pages, log, usualTemplate()).run (site, "https://docs.example.com/", nullptr).wasOk());
    CHECK (log.lines.joinIntoString ("\n").fromFirstOccurrenceOf ("ERROR", true, false) == "");

    auto numLinks = 0;

    for (const auto& file : site.findChildFiles (juce::File::findFiles, true, "*.html"))
    {
        if (file.isAChildOf (site.getChildFile ("template")))
            continue;

        const auto html = file.loadFileAsString();
        CHECK (html.contains ("<base href=\"https://docs.example.com/\">"));

        juce::StringArray targets;
        addAttributes (html, "href", targets);
        addAttributes (html, "src", targets);

        for (const auto& target : targets)
        {
            if (target.startsWith ("http"))
                continue;

            CAPTURE ((file.getRelativePathFrom (site) + " " + target).toStdString());
            const auto page = site.getChildFile (target.upToFirstOccurrenceOf ("#", false, false));
            const auto anchor = target.fromFirstOccurrenceOf ("#", false, false);
            ++numLinks;
            CHECK (page.existsAsFile());
            CHECK ((anchor.isEmpty() || page.loadFileAsString().contains ("id=\"" + anchor + "\"")));
        }
    }

    CHECK (numLinks > 30);
    CHECK (site.getChildFile ("playing/keys.html").loadFileAsString().contains ("if (key.velocity &lt; 10)"));
    CHECK (site.getChildFile ("template/scripts/search.json").loadFileAsString().contains ("Keys: Dynamics"));
}

TEST_CASE ("links to missing pages and headlines are named")
{
    test::TestDocumentation pages;
    pages.rootDirectory = test::testHome().getChildFile ("pages");
    pages.rootDirectory.createDirectory();
    pages.rootDirectory.getChildFile ("Readme.md").replaceWithText ("---\nkeywords: All\n---\n[a](/Part#first) [b](/part#second) [c](#all) [d](#none) [e](/none) [f](Part.md#The title)");
    pages.rootDirectory.getChildFile ("Part.md").replaceWithText ("---\nkeywords: The title\n---\n### First");
    pages.rebuildDatabase();

    ExportLog log;
    const auto site = test::testHome().getChildFile ("site");
    REQUIRE (LocalHtmlExport (pages, log, usualTemplate()).run (site, {}, nullptr).wasOk());

    juce::StringArray missing;

    for (const auto& line : log.lines)
        if (line.startsWith ("ERROR"))
            missing.add (line.fromFirstOccurrenceOf ("`", false, false).dropLastCharacters (1));

    CHECK (missing.joinIntoString (" ") == "/part#second #none /none");
}

TEST_CASE ("what the user has to mend before a web site is written")
{
    test::TestDocumentation pages;
    pages.rebuildDatabase();
    const auto site = test::testHome().getChildFile ("site");
    ExportLog log;

    CHECK (LocalHtmlExport (pages, log).run (site, "https://docs.example.com", nullptr).getErrorMessage() == "The base URL needs to end with a slash!");
    CHECK_FALSE (site.exists());

    CHECK (LocalHtmlExport (pages, log).run (pages.rootDirectory, {}, nullptr).failed());
    pages.rootDirectory = pages.rootDirectory.getChildFile ("Sound");
    CHECK (LocalHtmlExport (pages, log).run (site, {}, nullptr).getErrorMessage() == "Your header file doesn't contain the {BASE_URL} wildcard");
}

TEST_CASE ("pages and pictures that would leave the folder of the web site are left out")
{
    test::TestDocumentation pages;
    const auto site = test::testHome().getChildFile ("a/site");
    juce::ValueTree root ("Item", { { "URL", "/" }, { "LinkType", 4 }, { "Content", "[up](/../../x)" } });
    root.appendChild ({ "Item", { { "URL", "/../../page" }, { "LinkType", 3 }, { "Content", "![x](/../../x.png)" } } }, nullptr);
    root.appendChild ({ "Item", { { "URL", "/~/page" }, { "LinkType", 3 }, { "Content", "text" } } }, nullptr);
    juce::ValueTree images ("Images");
    images.appendChild ({ "Image", { { "URL", "/../../x.png" }, { "Data", juce::MemoryBlock (8, true) } } }, nullptr);
    REQUIRE (DocumentationCache::writeFiles (pages.cacheDirectory, root, images).wasOk());

    pages.setForceCachedData (true);
    ExportLog log;
    REQUIRE (LocalHtmlExport (pages, log, usualTemplate()).run (site, {}, nullptr).wasOk());

    CHECK (site.getChildFile ("index.html").loadFileAsString().contains ("<a href=\"index.html\">up</a>"));
    CHECK (log.lines.contains ("ERROR: The page /../../page would leave the folder"));

    for (const auto& file : test::testHome().findChildFiles (juce::File::findFiles, true))
        CHECK ((file.isAChildOf (site) || file.isAChildOf (pages.cacheDirectory)));
}
