#include "markdown/database/DocumentationCache.h"
#include "markdown/links/LinkPaths.h"
#include "markdown/renderer/MarkdownRenderer.h"
#include "markdown/website/LocalHtmlExport.h"
#include "tests/markdown/DrawnText.h"
#include "tests/markdown/TestDocumentation.h"
#include "tests/support/player/RunLength.h"

#include <doctest/doctest.h>

using namespace orva;
using juce::File;
using juce::String;
using juce::StringArray;

namespace
{

String utf8 (const char* text)      { return String::fromUTF8 (text); }

/** Writes a folder of pages whose names and texts are as people and other programs write them, or worse. Each word of theirs exists once. */
class ManualWriter
{
public:
    ManualWriter (const File& folder, juce::int64 seed) : random (seed)
    {
        folder.createDirectory();
        fill (folder, 2);
    }

    struct Page
    {
        File file;
        StringArray words, wordsOfButtons;      // the latter are not on the site
    };

    std::vector<Page> pages;

private:
    /** Pages may be called like pictures, and folders like neither. */
    String createName (bool isFolder)
    {
        const auto name = createName();
        const auto isTaken = name.startsWithChar ('.') || (isFolder && (name.containsIgnoreCase ("readme") || name.endsWith (".png")));
        return isTaken ? "x" + name + "x" : name;
    }

    const char* pick (std::initializer_list<const char*> list)      { return list.begin()[random.nextInt ((int) list.size())]; }

    String createName()
    {
        const auto part = [&] { return utf8 (pick ({ "Scale", "F# minor", "808", "100%", "a%20b", "%41bc", "50%ab", "What's new?", "(Linux)", "[x]", "Gr\xc3\xb6\xc3\x9f" "e", "\xc3\x9c" "bung",
                                                     "\xe6\x97\xa5\xe6\x9c\xac", "http", "https notes", "index", "template", "images", "x.md", "-", "a:b", "a;b,c", "C++", "~home", "$19", "R&D", "\"q\"",
                                                     "<b>", "v1.2", "photo.png", "..x", "{LINK0}", "|", "*", "  ", "?", "readme", "a\\b", "#", "12 3" })); };
        return pick ({ "", "", "01 ", "02 ", "3 ", "12", "(4) " }) + part() + (random.nextInt (4) == 0 ? " " + part() : String());
    }

    void fill (const File& folder, int depth)
    {
        const auto getChild = [&] (const String& name) { return File (folder.getFullPathName() + "/" + name); };

        for (int i = random.nextInt (6); --i >= 0;)
            writePage (getChild (createName (false) + pick ({ ".md", ".md", ".md", ".MD" })));

        if (random.nextBool())
            writePage (getChild (pick ({ "Readme.md", "README.md" })));

        for (int i = depth > 0 ? random.nextInt (3) : 0; --i >= 0;)
            if (const auto child = getChild (createName (true)); ! child.exists() && child.createDirectory().wasOk())
                fill (child, depth - 1);
    }

    void writePage (const File& file)
    {
        if (file.exists() || file.getFileName().startsWithChar ('.'))
            return;

        Page page { file, {}, {} };
        const auto text = createText (page);

        if (file.replaceWithText (text, false, false, "\n"))
            pages.push_back (page);
    }

    /** "@" in the patterns is a new word. */
    String fillIn (const String& pattern, StringArray& words)
    {
        String text;

        for (auto c = pattern.getCharPointer(); ! c.isEmpty(); ++c)
        {
            if (*c != '@')
            {
                text << String::charToString (*c);
                continue;
            }

            words.add ("w" + String (++numWords) + "z");
            text << words[words.size() - 1];
        }

        return text;
    }

    String createText (Page& page)
    {
        auto text = fillIn (pick ({ "", "", "---\nkeywords: @\nindex: 3\n---\n", "---\nkeywords:\n- @ & <@>\n---\n" }), page.words);

        for (int i = 1 + random.nextInt (12); --i >= 0;)
        {
            if (random.nextInt (10) == 0)
            {
                text << fillIn ("\n$[@](/x)\n", page.wordsOfButtons);
                continue;
            }

            const auto line = utf8 (pick ({
                "@ *@* **@** `@` [@](/x) @", "# @", "### @ `@` (@)", "- @\n-@\n-   @", "-6 dB @", "- 6 dB @", "$19 @", "!@", "1. @\n2. @", "3.5 dB @", "0. @", "2020 @", "> @",
                "    @\n    @", "\t@", "Press <@> or <Select> @", "<b>@</b> <title> @", "&copy@ & @ &amp; @", "{LINK0} [@](/y)", "[@", "@] (@", "[@] (@)", "* @ ** @", "` @", "<!-- @", "a < @ > b",
                "| @ | @ |\n| --- | --- |\n| @ | ![x](/x.png) @ |\n| @ | @ | @ |", "| @   |   @ |\n|:---:|:1000|\n| @ | [@](x) `|` |", "|@|", "```\n@ <@>\n```", "```xml\n<@ a=\"@\"/>\n```",
                "/usr/share/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@/@", "\xd0\x9f\xd1\x80\xd0\xb8 @ \xe2\x86\x92 @", "\xe6\x97\xa5\xe6\x9c\xac\xe8\xaa\x9e\xe3\x80\x82@", "@  @  \n@",
                "[@](https://a.b/c_(d):e)@", "[@](F%23%20minor.md)@", "@\n- @\n@\n-3 @", "---", "\\@ \\*@\\*" }));
            text << fillIn (line, page.words) << pick ({ "\n", "\n\n", "\r\n\r\n", "  \n" });
        }

        return text;
    }

    juce::Random random;
    int numWords = 0;
};

struct FaultLog : public DatabaseCrawler::Logger
{
    void logMessage (const String& message) override
    {
        if (message.startsWith ("ERROR"))
            text << message << "\n";
    }

    String text;
};

/** The text that a browser shows of a page */
String readHtml (const String& html)
{
    juce::MemoryOutputStream text;

    for (auto c = html.getCharPointer(); ! c.isEmpty(); ++c)
    {
        if (*c == '<')
            while (! c.isEmpty() && *c != '>')
                ++c;
        else
            text << String::charToString (*c);
    }

    return text.toUTF8().replace ("&lt;", "<").replace ("&amp;", "&");
}

int numPages = 0, numWithErrors = 0;

String checkManual (juce::int64 seed)
{
    const auto home = test::testHome().getChildFile ("manual");
    home.deleteRecursively();
    const ManualWriter manual (home.getChildFile ("pages"), seed);
    const auto site = home.getChildFile ("site");
    String problems;

    test::TestDocumentation documentation;
    documentation.rootDirectory = home.getChildFile ("pages");
    documentation.cacheDirectory = home.getChildFile ("cache");
    documentation.rebuildDatabase();

    FaultLog log;
    DatabaseCrawler crawler (documentation, &log);
    crawler.createContentTree();
    crawler.createImageTree();

    if (const auto result = DocumentationCache::writeFiles (documentation.cacheDirectory, crawler.getContentTree(), crawler.getImageTree()); result.failed())
        return result.getErrorMessage();

    if (const auto result = LocalHtmlExport (documentation, log, test::testFile ("../tools/documentation/template")).run (site, {}, nullptr); result.failed())
        return result.getErrorMessage();

    documentation.setForceCachedData (true);
    MarkdownContentProcessor viewer (documentation);
    documentation.addContentProcessor (viewer);

    for (const auto& page : manual.pages)
    {
        const auto complain = [&] (const String& problem) { problems << page.file.getRelativePathFrom (home) << ": " << problem << "\n"; };
        const auto path = page.file.getRelativePathFrom (documentation.rootDirectory), link = linkPaths::create (path);

        ++numPages;

        if (log.text.contains (page.file.getFullPathName()))
        {
            ++numWithErrors;
            continue;
        }

        const auto* item = documentation.getDatabase()->findItem ({ {}, link });

        if (item == nullptr || item->tocString.isEmpty())
        {
            complain ("the contents lack it");
            continue;
        }

        // The viewer finds it by its file's name, as links may be written.
        MarkdownRenderer shown;
        viewer.copyResolversTo (shown);
        shown.setTellsFaults (true);
        shown.gotoLink ({ {}, "/" + path.replace ("%", "%25").replace ("#", "%23") });

        if (shown.getText() != page.file.loadFileAsString().replace ("\r\n", "\n"))
            complain ("the viewer shows another page: " + shown.getText().substring (0, 80));

        test::DrawnText drawn (shown, 300.0f);
        problems << drawn.problems;

        const auto source = StringArray::fromLines (shown.getText());
        const auto findLine = [&] (const String& word)
        {
            for (const auto& line : source)
                if (line.contains (word))
                    return word + " of \"" + line + "\"";

            return word;
        };

        const auto html = readHtml (item->url.toFile (MarkdownLink::FileKind::HtmlFile, site).loadFileAsString());

        for (const auto& word : page.words)
        {
            if (! drawn.text.contains (word))
                complain ("the viewer lacks " + findLine (word));

            if (! html.contains (word))
                complain ("the site lacks " + findLine (word));
        }

        for (const auto& word : page.wordsOfButtons)
            if (! drawn.text.contains (word))
                complain ("the viewer lacks the button " + findLine (word));
    }

    return problems;
}

} // namespace

TEST_CASE ("a manual loses no page and no word, but for files that an error names")
{
    auto seed = test::randomTestSeed();
    int numManuals = 0;

    for (const auto end = juce::Time::getMillisecondCounter() + (juce::uint32) (test::randomTestSeconds() * 1000.0); juce::Time::getMillisecondCounter() < end; ++seed, ++numManuals)
        if (const auto problems = checkManual (seed); problems.isNotEmpty())
            FAIL_CHECK ("ORVA_SEED=" << seed << ":\n" << problems.toStdString());

    MESSAGE (numManuals << " manuals, " << numPages << " pages, " << numWithErrors << " with errors");
    CHECK (numWithErrors < numPages / 2);
}
