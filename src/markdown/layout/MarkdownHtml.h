#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva::markdownHtml
{

/** The content between the tags, and a line end. */
juce::String createHtmlTag (const juce::String& content, const juce::String& tag, const juce::String& attributes = {});

/** Links lead to "{LINK0}", "{LINK1}"..., counted on from `linkCounter`. The text itself may hold tags of its own and stays as it is. */
juce::String styledTextToHtml (const juce::AttributedString&, int& linkCounter);

} // namespace orva::markdownHtml
