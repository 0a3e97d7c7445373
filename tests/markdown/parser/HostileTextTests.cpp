#include "base/checked/CheckedInput.h"
#include "markdown/elements/Element.h"
#include "markdown/renderer/MarkdownRenderer.h"

#include <ctime>
#include <doctest/doctest.h>

using namespace orva;
using juce::String;

namespace
{

/** All that a viewer and the web site do with a page */
void usePage (const String& text)
{
    MarkdownRenderer page;
    page.setNewText (text);

    const auto height = page.getHeightForWidth (300.0f);
    CHECK (std::isfinite (height));

    juce::Image image (juce::Image::ARGB, 300, 200, true);
    juce::Graphics g (image);
    page.draw (g, { 0.0f, 0.0f, 300.0f, height }, { 0, 0, 300, 200 });
    page.getHyperlinkAt ({ 50.0f, 50.0f }, 300.0f);

    for (auto* element : page.getElements())
    {
        element->generateHtml();
        element->searchInContent ("ab");
    }
}

} // namespace

TEST_CASE ("texts that follow other rules of Markdown are read to their end")
{
    // The examples of the CommonMark specification, from the package golang-github-yuin-goldmark-dev
    const juce::File file ("/usr/share/gocode/src/github.com/yuin/goldmark/_test/spec.json");
    juce::var examples;
    REQUIRE (checked::parseJson (file.loadFileAsString(), examples).wasOk());
    REQUIRE (examples.size() > 600);

    for (int i = 0; i < examples.size(); ++i)
    {
        CAPTURE (i);
        const auto start = std::clock();
        usePage (examples[i]["markdown"].toString());
        CHECK (std::clock() - start < 2 * CLOCKS_PER_SEC);      // processor time: the machine may be busy
    }
}

TEST_CASE ("long runs of the same markup take no longer than other text")
{
    for (auto* part : { "a", "a ", "*", "**a", "`", "`a` ", "[", "[a](b)", "[a](b", "[a", "- [\n", "![a](b) ", "|", "| a ", "#", "# a\n", "- a\n", "1. a\n", "> a\n", "a\n\n", "a\r\n", "$[a](b)\n",
                        "| a |\n| - |\n| a |\n", "---\n", "\n", "  ", "\xf0\x9f\x8e\xb9" })
    {
        CAPTURE (std::string (part));
        const auto start = std::clock();
        usePage (String::repeatedString (String::fromUTF8 (part), 20000));
        CHECK (std::clock() - start < 10 * CLOCKS_PER_SEC);
    }
}
