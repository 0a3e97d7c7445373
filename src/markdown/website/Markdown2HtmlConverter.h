#pragma once

#include "markdown/parser/MarkdownParser.h"

namespace orva
{

/** A page of the web site */
class Markdown2HtmlConverter : public MarkdownParser
{
public:
    using MarkdownParser::MarkdownParser;

    /** Points all links to pages of the site. Returns those that lead nowhere. */
    juce::StringArray prepareLinks();

    juce::String createHtml() const;

    /** The page between two texts that all pages have in common. */
    bool writeToFile (const juce::File&, const juce::String& header, const juce::String& footer) const;
};

} // namespace orva
