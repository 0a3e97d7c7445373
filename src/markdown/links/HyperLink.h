#pragma once

#include "markdown/links/MarkdownLink.h"

#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** A link or picture in the text of a page. */
struct MarkdownHyperLink
{
    bool valid = false;
    std::vector<juce::Rectangle<float>> area;   /**< its part of each line, from the top left of its element's margin; empty before the layout */
    MarkdownLink url;
    juce::String tooltip;
    juce::Range<int> urlRange;      /**< its characters in the text */
};

} // namespace orva
