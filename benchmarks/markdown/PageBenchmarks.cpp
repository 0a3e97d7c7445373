/*
 * Measures the layout of Markdown pages and the search in a large documentation database.
 * layOutPages() sets the text of a renderer and asks for its height, once with 100 renderers in
 * turn and once with a text 100 times as long, to show how the time grows with the length. The
 * database is built at the first call of getLargeDatabase() and then kept, so that the timed loop
 * contains the search alone.
 */
#include "benchmarks/support/Limits.h"
#include "markdown/database/MarkdownDataBase.h"
#include "markdown/renderer/MarkdownRenderer.h"

using namespace orva;

namespace
{

/** A page's worth of text with all kinds of markup, several times */
juce::String createText (int numPages)
{
    // Starts with a heading and ends with an empty line, so that repeated copies do not run into
    // each other.
    static const juce::String page (R"(## A headline
A paragraph with **bold** text, *more* of it, `some code` and [a link](/guide/first-steps#part), which is long enough to need two lines.

- A list
- with [links](/guide/keys) and `code`
1. And a numbered one
2. that goes on

> A remark

| Name | Value |
| ---- | ----- |
| Gain | How **loud** it is |
| Pan  | [Where](/pan) it comes from |

Another paragraph, without anything in it but words, which are there to be read, measured and broken into lines as well.

)");

    return juce::String::repeatedString (page, 4 * numPages);
}

/** Opens one page after the other, so that none is in the processor's cache. */
void layOutPages (benchmark::State& state, int numPagesInOne, size_t numOpen)
{
    const auto text = createText (numPagesInOne);
    std::vector<std::unique_ptr<MarkdownRenderer>> renderers;

    while (renderers.size() < numOpen)
        renderers.push_back (std::make_unique<MarkdownRenderer>());

    for (size_t i = 0; auto _ : state)
    {
        // Takes the renderers in turn: with 100 of them, iteration 100 comes back to the first.
        auto& renderer = *renderers[i++ % numOpen];
        renderer.setNewText (text);
        benchmark::DoNotOptimize (renderer.getHeightForWidth (700.0f));
    }
}

void layOutPage (benchmark::State& state)               { layOutPages (state, 1, 100); }
void layOutHundredPages (benchmark::State& state)       { layOutPages (state, 100, 1); }
BENCHMARK (layOutPage);
BENCHMARK (layOutHundredPages);
// A text 100 times as long takes about 100 times the time if the layout is linear; quadratic
// growth would take 10000 times and miss the factor of 150.
const bench::Comparison linearLayout ("layOutHundredPages", "layOutPage", 150.0);

//==============================================================================
/** 5,000 pages with 8 sections each */
const MarkdownDataBase& getLargeDatabase()
{
    static const auto database = []
    {
        MarkdownDataBase::Item root;

        for (int i = 0; i < 5000; ++i)
        {
            MarkdownDataBase::Item page;
            // Integer division puts 100 pages in a folder: page 1234 is /folder-12/page-1234.
            page.url = MarkdownLink ({}, "/folder-" + juce::String (i / 100) + "/page-" + juce::String (i));
            page.tocString = "Page number " + juce::String (i);
            page.keywords = { page.tocString, "module", "modulation", "knob " + juce::String (i % 7) };
            page.description = "What you find on this page, and what it is good for when you play";

            for (int section = 0; section < 8; ++section)
            {
                auto part = page;
                // The copy brings along the sections added so far, which would otherwise be nested
                // in this one.
                part.children.clear();
                part.tocString = "Section " + juce::String (section);
                part.url = page.url.withAnchor ("section-" + juce::String (section));
                page.addChild (part);
            }

            root.addChild (page);
        }

        return std::make_unique<MarkdownDataBase> (std::move (root), juce::File());
    }();

    return *database;
}

/** A word that no page has is the longest search. */
void searchDocumentation (benchmark::State& state)
{
    const auto& database = getLargeDatabase();

    // The word is close to the keywords "module" and "modulation" but equal to neither.
    for (auto _ : state)
        benchmark::DoNotOptimize (database.search ("modulator", 50));

    bench::atMost (state, bench::cpuTime, 0.05);
}
BENCHMARK (searchDocumentation);

} // namespace
